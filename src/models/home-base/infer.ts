/*
 * Asks the paired computer for a reply and gives back either that reply or the reason why there is
 * none. inferViaHomeBaseGpu takes token and addresses from the request or else from the stored
 * pairing, lets probeHomeBaseHealth choose one address, and posts the conversation there.
 * messagesFor and imagesOf shape what is sent, while readEvents and eventIn turn streamed lines
 * back into text and hand each piece to onChunk as it comes. Failures after the probe become an
 * unhandled result, unless the caller's signal was aborted.
 */
import { z } from "zod";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { doorTokenHeader, gpuInferPath } from "#common/fleet/door-protocol.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { readLines } from "#platform/http/line-reader.ts";
import { buildHomeBaseCandidates, type HomeBaseTransport } from "./candidates.ts";
import { compressImageToWebp } from "./compress-image.ts";
import { probeHomeBaseHealth } from "./health-probe.ts";
import { loadHomeBasePairing } from "./home-base-pairing.ts";

interface HomeBaseMessage {
  role: string;
  content?: string | undefined;
  attachments?: readonly { kind?: string | undefined; dataUrl?: string | undefined; keyframes?: readonly string[] | undefined }[] | undefined;
}

export interface HomeBaseInferRequest {
  messages: readonly HomeBaseMessage[];
  systemPrompt?: string | undefined;
  fleetToken?: string | undefined;
  candidates?: readonly string[] | undefined;
  fleetDevices?: readonly FleetDevice[] | undefined;
  probeTimeoutMs?: number | undefined;
  signal?: AbortSignal | undefined;
  isContinuation?: boolean | undefined;
  deviceId?: string | undefined;
  deviceName?: string | undefined;
  maxTokens?: number | undefined;
  onChunk?: ((text: string) => void) | undefined;
  fetchImpl?: typeof fetch | undefined;
}

export type HomeBaseInferResult =
  | {
      handled: true; stage: "home_base_gpu"; replyText: string; model: string; endpoint: string; transport: HomeBaseTransport; queueWaitMs: number; inferenceMs: number;
      /** The model would have written on, but an answer can't be longer. */
      isCutShort?: boolean;
    }
  /** The caller answers with a model in the cloud. */
  | { handled: false; stage: "cloud_gemini_fallback"; fallbackReason: string };

const mostMessages = 10;
const mostImages = 2;
/**
 * Text such as "7" counts as 7. A figure that is left out or can't be read counts as 0.
 */
const figure = z.coerce.number().catch(0);
const endSchema = z.object({ model: z.string().min(1).optional().catch(undefined), queueWaitMs: figure, inferenceMs: figure, isCutShort: z.boolean().catch(false) });
/**
 * Each field has a fallback, so an event fails only when it isn't an object at all.
 */
const eventSchema = endSchema.extend({ textChunk: z.string().catch(""), done: z.boolean().catch(false) });
/**
 * Here ok and text have no fallback: a missing ok or a blank text makes the whole reply invalid.
 */
const replySchema = endSchema.extend({ ok: z.literal(true), text: z.string().refine((text) => text.trim() !== "") });

/** Lets the owner's computer at home answer in place of the phone. Rejects only when the turn itself was stopped. */
export async function inferViaHomeBaseGpu(wanted: HomeBaseInferRequest): Promise<HomeBaseInferResult> {
  const { signal, fetchImpl = fetch, onChunk = () => {} } = wanted;
  const pairing = loadHomeBasePairing();
  // An empty token gives way to the stored one. One of mere spaces doesn't: it is trimmed to
  // nothing, and the call ends as unpaired.
  const token = (wanted.fleetToken || pairing?.fleetToken || "").trim();
  const candidates = wanted.candidates?.length ? wanted.candidates : buildHomeBaseCandidates({ pairing, fleetDevices: wanted.fleetDevices });
  if (!token || candidates.length === 0) return unhandled("no_paired_home_base");
  const computer = await probeHomeBaseHealth(candidates, token, { timeoutMs: wanted.probeTimeoutMs, fetchImpl, signal });
  // streamFromHome compares with this exact text, so both have to change together. A token that is
  // too short and a stop during the probe end here as well.
  if (!computer) return unhandled("home_base_unreachable_within_800ms");
  const { endpoint, transport, residentModel } = computer;
  // A reply that doesn't name its model gets the one from the health answer.
  const handled = (replyText: string, { model = residentModel, queueWaitMs, inferenceMs, isCutShort }: z.infer<typeof endSchema>): HomeBaseInferResult =>
    ({ handled: true, stage: "home_base_gpu", replyText, model, endpoint, transport, queueWaitMs, inferenceMs, ...(isCutShort && { isCutShort }) });

  // The pictures are compressed inside this try too, before the request goes out, so a failure
  // there also becomes an unhandled result.
  try {
    // From here on only the caller's signal ends the wait. The limit of the probe no longer
    // applies.
    const response = await fetchImpl(endpoint + gpuInferPath, {
      method: "POST", headers: { "Content-Type": "application/json", [doorTokenHeader]: token }, ...(signal && { signal }),
      body: JSON.stringify({
        messages: await messagesFor(wanted), priority: wanted.isContinuation ? "P1" : "P0", stream: true,
        deviceId: wanted.deviceId ?? (pairing?.deviceId || "mobile_client"), deviceName: wanted.deviceName ?? (pairing?.deviceName || "Mobile Vyra Bot"), maxTokens: wanted.maxTokens ?? 2048,
      }),
    });
    if (!response.ok) return unhandled(`home_base_http_${response.status}`);
    // The computer may answer in one piece instead of a stream. onChunk then gets the whole text
    // once, so a caller that shows only chunks misses nothing.
    if (!response.body || !/text\/event-stream/i.test(response.headers.get("content-type") ?? "")) {
      // A body that isn't JSON becomes null, which the schema turns down like any other wrong
      // reply.
      const { data: reply } = replySchema.safeParse(await response.json().catch(() => null));
      if (!reply) return unhandled("home_base_invalid_json");
      onChunk(reply.text);
      return handled(reply.text, reply);
    }
    // The chunks have reached onChunk before this returns. If the stream breaks midway, the caller
    // has them already, although the result is unhandled.
    const { text, end } = await readEvents(response.body, onChunk);
    return text.trim() ? handled(text, end) : unhandled("home_base_empty_reply");
  } catch (error) {
    signal?.throwIfAborted();
    return unhandled(reasonOf(error, "home_base_network_error"));
  }
}

/**
 * Reads until the stream closes, not just until an event says done. Without such an event the text
 * still counts, with both times at 0 and no model named.
 */
async function readEvents(body: ReadableStream<Uint8Array>, onChunk: (text: string) => void): Promise<{ text: string; end: z.infer<typeof endSchema> }> {
  let text = "";
  let end: z.infer<typeof endSchema> = { queueWaitMs: 0, inferenceMs: 0, isCutShort: false };
  for await (const line of readLines(body)) {
    const event = eventIn(line.trim());
    if (event?.textChunk) {
      text += event.textChunk;
      onChunk(event.textChunk);
    }
    if (event?.done) end = event;
  }
  return { text, end };
}

/**
 * Other lines, such as the empty ones between events, give undefined and are passed over.
 */
function eventIn(line: string): z.infer<typeof eventSchema> | undefined {
  return line.startsWith("data:") ? eventSchema.safeParse(parseJson(line.slice(5))).data : undefined;
}

/**
 * Of 12 messages the last 10 go out. The system prompt stands in front and doesn't count, which
 * makes 11 entries.
 */
async function messagesFor({ messages, systemPrompt = "" }: HomeBaseInferRequest): Promise<object[]> {
  // Only pictures of the newest message are sent, and only when the user wrote it. That message is
  // recognised below by identity, so the list must keep the same objects, as slice does.
  const last = messages.at(-1);
  const images = last?.role === "user" ? await imagesOf(last) : [];
  return [
    ...(systemPrompt.trim() ? [{ role: "system", content: systemPrompt.trim() }] : []),
    ...messages.slice(-mostMessages).map((message) => ({ role: message.role, content: message.content ?? "", ...(message === last && images.length > 0 && { images }) })),
  ];
}

async function imagesOf({ attachments = [] }: HomeBaseMessage): Promise<string[]> {
  // The first keyframe stands for a video. Attachments of another kind or without data drop out.
  const pictures = attachments.flatMap(({ kind, dataUrl, keyframes }) => (kind === "image" && dataUrl) || (kind === "video" && keyframes?.[0]) || []);
  const images: string[] = [];
  // They go one after another, so that compressing stops once two have worked. A picture without
  // base64 takes up no place: if the first of three gives none, the second and third are sent.
  for (const picture of pictures) {
    if (images.length === mostImages) break;
    const { base64 } = await compressImageToWebp(picture);
    if (base64) images.push(base64);
  }
  return images;
}

function unhandled(fallbackReason: string): HomeBaseInferResult {
  return { handled: false, stage: "cloud_gemini_fallback", fallbackReason };
}
