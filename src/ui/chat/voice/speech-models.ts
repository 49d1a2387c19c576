import { useEffect } from "react";
import type { SpeechModelId, SpeechModelState } from "#common/operations/voice-operations.ts";
import { getShellBridge, getShellConnection } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import type { VoiceStatus } from "#voice/voice-types.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

const speechModels = observable<readonly SpeechModelState[]>([]);

/** What speech needs on this computer, as it stands; empty where the studio has no host that keeps it. */
export function useSpeechModels(): readonly SpeechModelState[] {
  useEffect(followSpeechModels, []);
  return useServiceState(speechModels);
}

export function useSpeechModel(id: SpeechModelId): SpeechModelState | undefined {
  return useSpeechModels().find((model) => model.id === id);
}

/** How it went stands in the model's state. True once the model is there. */
export async function downloadSpeechModel(id: SpeechModelId): Promise<boolean> {
  const outcome = await getShellBridge()?.speechModelDownload?.(id).catch(() => undefined);
  return outcome?.ok ?? false;
}

/** On a weaker device, a download would only take up room. */
export function canUseSpeechModels({ hardwareProfile: { checked, canRunLocalNeural } }: VoiceStatus): boolean {
  return canRunLocalNeural || !checked;
}

/** The local voice in the size that suits this computer. */
export function localVoiceFor({ hardwareProfile }: VoiceStatus): SpeechModelId {
  return hardwareProfile.recommendedTier === "ultra_fp32" ? "kokoro-fp32" : "kokoro-q8";
}

export function inMb(bytes: number): string {
  return `${Math.round(bytes / 1e6)} MB`;
}

function followSpeechModels(): () => void {
  const shell = getShellBridge();
  const load = () => void shell?.speechModelList?.().then(speechModels.update, () => {});
  load();
  // A new host may have gone on with a download.
  const ends = [
    getShellConnection()?.status.subscribe(load),
    shell?.onSpeechModelProgress?.((state) => speechModels.update((models) => models.map((model) => (model.id === state.id ? state : model)))),
  ];
  return () => ends.forEach((end) => end?.());
}
