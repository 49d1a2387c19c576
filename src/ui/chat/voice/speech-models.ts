import { useEffect } from "react";
import type { Outcome } from "#common/operations/operation-types.ts";
import type { SpeechModelId, SpeechModelState } from "#common/operations/voice-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge, getShellConnection, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import type { VoiceStatus } from "#voice/voice-types.ts";
import { whisperInPage } from "#voice/worker/whisper-in-page.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

const speechModels = observable<readonly SpeechModelState[]>([]);

/** What speech needs on this computer, as it stands. Without a host, the browser keeps the recogniser alone. */
export function useSpeechModels(): readonly SpeechModelState[] {
  useEffect(followSpeechModels, []);
  return useServiceState(speechModels);
}

export function useSpeechModel(id: SpeechModelId): SpeechModelState | undefined {
  return useSpeechModels().find((model) => model.id === id);
}

/** How it went stands in the model's state. True once the model is there. */
export async function downloadSpeechModel(id: SpeechModelId): Promise<boolean> {
  const outcome = await keeper().speechModelDownload?.(id).catch(() => undefined);
  return outcome?.ok ?? false;
}

export async function cancelSpeechDownload(id: SpeechModelId): Promise<void> {
  await keeper().speechModelCancelDownload?.(id).catch(() => {});
}

export async function removeSpeechModel(id: SpeechModelId): Promise<Outcome> {
  return (await keeper().speechModelRemove?.(id).catch(asFailure)) ?? { ok: false, error: "The studio on your computer doesn't answer." };
}

/** On a weaker device, a download would only take up room. */
export function canUseSpeechModels({ hardwareProfile: { checked, canRunLocalNeural } }: VoiceStatus): boolean {
  return canRunLocalNeural || !checked;
}

/** The local voice in the size that suits this computer. */
export function localVoiceFor({ hardwareProfile }: VoiceStatus): SpeechModelId {
  return hardwareProfile.recommendedTier === "ultra_fp32" ? "kokoro-fp32" : "kokoro-q8";
}

/** In whichever size. */
export function hasLocalVoice(models: readonly SpeechModelState[]): boolean {
  return models.some(({ id, isInstalled }) => isInstalled && id.startsWith("kokoro"));
}

export function inMb(bytes: number): string {
  return `${Math.round(bytes / 1e6)} MB`;
}

type Keeper = Pick<ShellBridge, "speechModelList" | "speechModelDownload" | "speechModelCancelDownload" | "speechModelRemove" | "onSpeechModelProgress">;

function keeper(): Keeper {
  return getShellBridge() ?? whisperInPage;
}

function followSpeechModels(): () => void {
  const load = () => void keeper().speechModelList?.().then(speechModels.update, () => {});
  load();
  // A new host may have gone on with a download.
  const ends = [
    getShellConnection()?.status.subscribe(load),
    keeper().onSpeechModelProgress?.((state) => speechModels.update((models) => models.map((model) => (model.id === state.id ? state : model)))),
  ];
  return () => ends.forEach((end) => end?.());
}
