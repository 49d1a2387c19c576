import { z } from "zod";
import { reasonOf } from "#common/text/reason-of.ts";
import { readJsonLines } from "#platform/http/line-reader.ts";
import { BrokenAnswer, request } from "#platform/http/request.ts";
import { waitWantedBy } from "./busy-service.ts";
import type { ModelCall } from "./model-call.ts";
import type { ChatCompletion } from "./stream-callbacks.ts";

/** After this much silence the connection counts as lost, as after the computer slept: a model gives signs of life earlier. */
const silenceMs = 300_000;

/** What is known of a failure, beside its words. */
type FailureFacts = Pick<ChatCompletion, "status" | "retryInMs" | "isConnectionLost">;

/** Why there is no reply, or no more of it, in words for the owner. */
export class ProviderError extends Error {
  readonly facts: FailureFacts;

  constructor(message: string, facts: FailureFacts = {}) {
    super(message);
    this.facts = facts;
  }
}

export interface ProviderRequest {
  address: string;
  headers: Record<string, string>;
  body: object;
}

/** Services refuse a whole request for half an emoji, as a cut through a text leaves it. */
export function toSoundJson(value: object): string {
  const json = JSON.stringify(value);
  // Pictures make it long.
  return json.includes("\\ud") ? json.replace(/(?<!\\)((?:\\\\)*)\\ud[89a-f][0-9a-f]{2}/g, "$1\\ufffd") : json;
}

/** An error status is an answer too. Rejects when there is none. */
export async function sendToProvider(
  { provider, signal, firstAnswerMs = silenceMs }: Pick<ModelCall, "provider" | "signal" | "firstAnswerMs">,
  { address, headers, body }: ProviderRequest,
): Promise<Response> {
  const result = await request(address, {
    method: "POST",
    headers: { "Content-Type": "application/json", ...headers },
    body: toSoundJson(body),
    signal,
    firstByteMs: firstAnswerMs,
    silenceMs,
    // Services let pages see neither why they refuse nor how long to wait.
    via: "host",
    isOwnersAddress: true,
  });
  if (result.ok || result.reason === "status") return result.response;
  throw new ProviderError(`No response from ${provider.name}. ${result.error}`, { isConnectionLost: result.reason === "network" });
}

/** For an answer that nobody reads on, so that its connection is free again. */
export function discard({ body }: Response): void {
  body?.cancel().catch(() => {});
}

/** `answer` is the response's JSON where it was read already. */
export async function refusalOf(
  { provider }: Pick<ModelCall, "provider">, response: Response, answer?: unknown,
): Promise<ProviderError> {
  const { status, statusText, headers } = response;
  const reason = errorIn(answer ?? (await response.json().catch(() => undefined)));
  const message = reason ? `${provider.name}: ${reason}` : `${provider.name} API error (${status}): ${statusText}`;
  return new ProviderError(message, { status, retryInMs: waitWantedBy({ status, headers, reason }) });
}

/** Whatever was thrown, in words that name the provider. */
export function wordFailure({ provider }: Pick<ModelCall, "provider">, failure: unknown): ProviderError {
  if (failure instanceof ProviderError) return failure;
  const isConnectionLost = failure instanceof BrokenAnswer && failure.reason === "network";
  return new ProviderError(`${provider.name}: ${reasonOf(failure)}`, { isConnectionLost });
}

/** The events of a reply that the schema knows. A provider can fail in the middle of it, too. */
export async function* readReplyEvents<Event>(
  { provider, reply }: Pick<ModelCall, "provider" | "reply">, response: Response, schema: z.ZodType<Event>,
): AsyncGenerator<Event, void, undefined> {
  let hasBegun = false;
  // Some servers give no other reason.
  const end = () => reply.end(reply.endReason ?? "stop");
  for await (const value of response.body ? readJsonLines(response.body, end) : []) {
    const reason = errorIn(value);
    if (reason) throw new ProviderError(`${provider.name}: ${reason}`, { retryInMs: waitWantedBy({ reason }) });
    const event = schema.safeParse(value);
    if (!event.success) continue;
    hasBegun = true;
    yield event.data;
  }
  // A wrong address often answers with a web page.
  if (!hasBegun) throw new ProviderError(`No response stream from ${provider.name}`);
}

/** For fields of events: what isn't as expected counts as missing, so that one odd field loses no text. */
export function lenient<Schema extends z.ZodType>(schema: Schema) {
  return schema.optional().catch(undefined);
}

const errorSchema = z.object({
  error: z.union([z.string(), z.object({ message: z.string() }).transform(({ message }) => message)]),
});

function errorIn(value: unknown): string | undefined {
  return errorSchema.safeParse(value).data?.error;
}
