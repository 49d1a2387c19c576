/*
 * Has a paired computer of the owner render a sentence, sent as JSON through the host, and throws
 * when the request fails or hardly anything comes back, so that the caller can turn to another
 * voice.
 */
import { voiceSynthesizePath } from "#common/fleet/door-protocol.ts";
import { headersForHome } from "#models/home-base/home-base-pairing.ts";
import { request } from "#platform/http/request.ts";

const pairedVoicePatienceMs = 2800;
/** What is shorter says only that something went wrong. */
const shortestSound = 200;

export interface PairedComputerSpeech {
  text: string;
  voiceName: string;
  emotion: string;
  exaggeration?: number;
  cfgWeight?: number;
  /** How the computer's own voice says it. */
  local: { text: string; voice: string; speed: number; isWhisper: boolean };
}

export async function renderOnPairedComputer(address: string, speech: PairedComputerSpeech): Promise<Blob> {
  // Slashes at the end of the address are cut off, so the path is not joined with a double one.
  const result = await request(`${address.replace(/\/+$/, "")}${voiceSynthesizePath}`, {
    method: "POST",
    headers: { "Content-Type": "application/json", ...headersForHome(address) },
    body: JSON.stringify(speech),
    firstByteMs: pairedVoicePatienceMs,
    silenceMs: pairedVoicePatienceMs,
    via: "host",
    isOwnersAddress: true,
  });
  if (!result.ok) throw new Error(result.error);
  const sound = await result.response.blob();
  // Exactly 200 bytes are still refused; 201 pass.
  if (sound.size <= shortestSound) throw new Error("The paired computer sent no sound.");
  return sound;
}
