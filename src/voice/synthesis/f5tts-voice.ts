/*
 * Has an F5-TTS server speak a text in the voice of a reference clip, and tests whether such a
 * server answers. Rendering tries three request forms in turn, and the first that yields a sound
 * wins. The sound may come as the answer itself or as a JSON list naming where to fetch it.
 */
import { z } from "zod";
import { discard } from "#models/clients/provider-request.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { request, type RequestOptions } from "#platform/http/request.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { f5ServerOf } from "../engine/chosen-voice.ts";
import { isKeptFile, loadKeptFile } from "./kept-file.ts";

const testPatienceMs = 3500;
/** For all attempts together: without a graphics card, the server needs longer than the sentence lasts. */
const longestWaitMs = 30_000;

/** A list whose first entry names the sound: its address, or a file of the server's. */
const namedSoundSchema = z.object({
  data: z.tuple([z.union([
    z.string(),
    z.object({ url: z.string().min(1) }).transform(({ url }) => url),
    z.object({ name: z.string().min(1) }).transform(({ name }) => `/file=${name}`),
  ])], z.unknown()),
});

/** Speaks with the voice of a clip, on the owner's own server. Servers understand different requests: null once nobody waits any more. */
export async function renderWithF5TTS(
  text: string, speed: number, ownClip: string | undefined, settings: AppSettings, isWanted: () => boolean,
): Promise<Blob | null> {
  const base = f5ServerOf(settings.f5ttsUrl);
  const clip = await asServerReads(ownClip || settings.f5ttsRefAudioUrl);
  // The words belong to the clip of the settings.
  const words = ownClip ? "" : (settings.f5ttsRefText ?? "");
  // Each form says "no clip" in its own way: the name "default", a field that JSON leaves out
  // because it is undefined, or null, which keeps the later entries of the list in place.
  const forms: [path: string, body: object][] = [
    ["/v1/audio/speech", { model: "f5-tts", input: text, voice: clip ?? "default", speed }],
    ["/tts", { text, gen_text: text, ref_audio: clip, ref_text: words, speed }],
    ["/api/predict", { data: [clip ?? null, words, text, false, true, speed, 32] }],
  ];
  // Shared by the attempts: if the first one uses up the 30 seconds, the others fail at once.
  const signal = AbortSignal.timeout(longestWaitMs);
  for (const [path, body] of forms) {
    if (!isWanted()) return null;
    // Errors, timeouts and unreadable answers alike become null and lead on to the next form.
    const sound = await ask(base, path, JSON.stringify(body), signal).catch(() => null);
    if (sound) return sound;
  }
  throw new Error(`Could not reach F5-TTS server at ${base}`);
}

/**
 * A kept file is sent along as a data URL; another address goes to the server unchanged. A missing
 * recording throws before the first request, so the text isn't spoken in a wrong voice.
 */
async function asServerReads(clip: string | undefined): Promise<string | undefined> {
  if (!clip || !isKeptFile(clip)) return clip || undefined;
  const recording = await loadKeptFile(clip);
  if (!recording) throw new Error("The recording of the voice is gone.");
  return toDataUrl(recording);
}

async function ask(base: string, path: string, body: string, signal: AbortSignal): Promise<Blob | null> {
  const answer = await call(base + path, { method: "POST", headers: { "Content-Type": "application/json" }, body, signal });
  if (!answer || /audio\/|octet-stream/i.test(answer.headers.get("content-type") ?? "")) return answer?.blob() ?? null;
  const { data: [named] } = namedSoundSchema.parse(await answer.json());
  // A full address is fetched as it stands; a path such as "/file=out.wav" is put behind the
  // server's own.
  const sound = await call(/^http/i.test(named) ? named : base + named, { signal });
  return sound?.blob() ?? null;
}

async function call(address: string, options: RequestOptions): Promise<Response | null> {
  const result = await request(address, { ...options, via: "host", isOwnersAddress: true });
  return result.ok ? result.response : null;
}

export async function testF5Server(address: string): Promise<{ ok: boolean; message: string }> {
  const base = f5ServerOf(address);
  const result = await request(base, { firstByteMs: testPatienceMs, via: "host", isOwnersAddress: true });
  if (!result.ok && result.reason !== "status") {
    return { ok: false, message: `No F5-TTS server detected at ${base}. Make sure F5-TTS is running locally.` };
  }
  discard(result.response);
  const { status } = result.response;
  // Even a 404 shows that a server is listening, so only statuses from 500 up count as failure.
  return status < 500 ? { ok: true, message: `F5-TTS server reachable at ${base}` } : { ok: false, message: `Server responded with status ${status}` };
}
