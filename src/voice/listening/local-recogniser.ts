/*
 * Turns speech into text on the owner's own machine: through the shell where there is one, by
 * Whisper inside the page otherwise. The shell gets the samples as a WAV in base64, the page gets
 * them as they are. Transcribing checks neither download nor hardware, so a caller has to ask for
 * both first.
 */
import { sampleRate } from "#common/voice/speech-models.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { samplesToWav } from "../synthesis/wav-shaping.ts";
import { whisperInPage } from "../worker/whisper-in-page.ts";

/** Whether this machine can turn speech into text by itself: it is strong enough, and the owner has downloaded what that takes. */
export async function hasLocalRecogniser(engine: VoiceEngine): Promise<boolean> {
  const shell = getShellBridge();
  // A shell that lacks this method gives undefined and one that fails gives an empty list; both
  // count as not downloaded. In the page, a failure rejects to the caller.
  const models = shell ? await shell.speechModelList?.().catch(() => []) : await whisperInPage.speechModelList();
  if (!models?.some(({ id, isInstalled }) => id === "whisper" && isInstalled)) return false;
  return isStrongEnough(engine);
}

export async function isStrongEnough(engine: VoiceEngine): Promise<boolean> {
  const { canRunLocalNeural } = engine.hardwareProfile.checked ? engine.hardwareProfile : await engine.assessHardwareCapability();
  return canRunLocalNeural;
}

/** Rejects with the reason when nothing could be recognised. */
export async function transcribeLocally(samples16k: Float32Array): Promise<string> {
  const shell = getShellBridge();
  if (!shell) return whisperInPage.transcribe(samples16k);
  const answer = await shell.whisperNativeTranscribe?.({ wavBase64: await float32SamplesToWavBase64(samples16k) });
  if (!answer?.ok) throw new Error(answer?.error ?? "The studio on your computer doesn't answer.");
  return answer.text;
}

export async function float32SamplesToWavBase64(samples16k: Float32Array): Promise<string> {
  const address = await toDataUrl(new Blob([samplesToWav(samples16k, sampleRate)]));
  // "data:audio/wav;base64,UklG" becomes "UklG".
  return address.slice(address.indexOf(",") + 1);
}
