/*
 * Finds a shell that can render speech, asks whether it has the local voice, and has it turn a
 * request into WAV bytes. A failed answer becomes an exception, so callers handle one kind of
 * failure.
 */
import { decodeBase64 } from "#common/decode-base64.ts";
import type { KokoroSynthesisRequest } from "#common/operations/voice-operations.ts";
import { getShellBridge, getShellConnection, type ShellBridge } from "#platform/shell/shell-bridge.ts";

type RenderingHost = ShellBridge & Required<Pick<ShellBridge, "speechModelList" | "kokoroNativePreload" | "kokoroNativeSynthesize" | "kokoroNativeForgetQueue">>;

/** Null where no host is that renders speech. */
export function findRenderingHost(): RenderingHost | null {
  const shell = getShellBridge();
  // This one method stands for all four that the type requires; the cast rests on a shell offering
  // them together.
  return shell?.kokoroNativeSynthesize ? (shell as RenderingHost) : null;
}

/** A call would wait for the host to come back, and the owner in silence. */
export function isHostAway(): boolean {
  // Without a connection this is false: only one that was lost counts as away.
  return getShellConnection()?.status.getState() === "lost";
}

export async function hasLocalVoice(host: RenderingHost): Promise<boolean> {
  const models = await host.speechModelList();
  return models.some(({ id, isInstalled }) => isInstalled && id.startsWith("kokoro"));
}

export async function renderInHost(host: RenderingHost, request: KokoroSynthesisRequest): Promise<ArrayBuffer> {
  if (isHostAway()) throw new Error("The host does not answer.");
  const answer = await host.kokoroNativeSynthesize(request);
  if (!answer.ok) throw new Error(answer.error);
  return decodeBase64(answer.wavBase64).buffer;
}
