import { request } from "#platform/http/request.ts";

const patienceMs = 2800;
/** What is shorter says only that something went wrong. */
const shortestSound = 200;

export interface PairedComputerSpeech {
  text: string;
  voiceName: string;
  emotion: string;
  exaggeration?: number;
  cfgWeight?: number;
}

/** Null where the computer doesn't speak for its owner's phone. */
export async function renderOnPairedComputer(address: string, speech: PairedComputerSpeech): Promise<Blob | null> {
  const result = await request(`${address.replace(/\/+$/, "")}/api/bridge/voice-synthesize`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(speech),
    firstByteMs: patienceMs,
    silenceMs: patienceMs,
    via: "host",
    isOwnersAddress: true,
  });
  const sound = result.ok ? await result.response.blob().catch(() => null) : null;
  return sound && sound.size > shortestSound ? sound : null;
}
