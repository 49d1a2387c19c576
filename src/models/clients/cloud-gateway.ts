/*
 * Sends a Gemini request through a gateway that wraps it with the account, the device and the role
 * of the session. The gateway answers either with an event stream or with one JSON body, and both
 * are brought into one shape, so that the checks and the token counts are written once. Streamed
 * text reaches `call.reply` while it arrives; a whole reply is added at the end. Failures of the
 * transport come back as a result, not as a rejection, unless the caller has stopped the call.
 */
import { z } from "zod";
import { classifySessionRole } from "#common/prompts/session-role.ts";
import { getAccountEmail, getDeviceInstallId } from "#platform/account-identity.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { geminiCountsOf, geminiReplySchema, geminiTextOf, geminiThoughtsOf, toGeminiRequest } from "./gemini.ts";
import { normalizeGeminiModel } from "./gemini-models.ts";
import type { ModelCall } from "./model-call.ts";
import { lenient, ProviderError, readReplyEvents, refusalOf, sendToProvider, wordFailure } from "./provider-request.ts";
import { withTimeLimit } from "./time-limit.ts";

const wholeReplyMs = 240_000;

/** Gemini's own reply stands in `json` under `data`, whether it was streamed or not. */
type GatewayChatResult =
  | { timedOut: false; response: Response; json: Record<string, unknown> }
  /** Also when the gateway can't be reached. */
  | { timedOut: true; response?: undefined; json: Record<string, never>; failure: ProviderError };

const jsonSchema = z.record(z.string(), z.unknown());
/**
 * Loose, because the closing event is kept whole: its other fields, such as `usageMetadata`, `ok`
 * and `error`, are read later, and a strict object would drop them.
 */
const eventSchema = z.looseObject({
  textChunk: lenient(z.string()), thoughtChunk: lenient(z.string()), done: z.unknown().optional(),
});

/** The managed Gemini models. */
export async function streamManagedGemini(call: ModelCall): Promise<void> {
  const result = await postCloudGatewayChat(call, wholeReplyMs);
  if (result.timedOut) throw result.failure;
  const { response, json } = result;
  // The gateway can report a failure inside a reply with a good status, so the body is checked as
  // well. The closing event of a stream passes through here too.
  if (!response.ok || json["ok"] === false || json["error"]) throw await refusalOf(call, response, json);
  const { data } = geminiReplySchema.safeParse(json["data"]);
  if (!data) throw new ProviderError(`No response stream from ${call.provider.name}`);
  // Streamed pieces are already in the reply; adding them again would double the text.
  if (!json["streamedViaSse"]) {
    call.reply.think(geminiThoughtsOf(data));
    call.reply.add(geminiTextOf(data));
  }
  // A stream that broke off without a closing event is not marked as ended here.
  if (!json["streamedViaSse"] || json["done"]) call.reply.end("done");
  call.reply.count(geminiCountsOf(data));
}

/** Rejects only when the caller's signal ended the call. */
async function postCloudGatewayChat(call: ModelCall, timeoutMs: number): Promise<GatewayChatResult> {
  const lateText = `${call.provider.name} timed out after ${timeoutMs / 1000}s.`;
  try {
    return await withTimeLimit(call, timeoutMs, lateText, async (limited) => {
      const response = await sendToProvider(limited, gatewayRequest(call));
      const isStream = response.ok && response.headers.get("content-type")?.includes("text/event-stream");
      // A body that isn't JSON, or isn't an object, becomes an empty object. The status then still
      // decides about a refusal, and a good status without `data` ends in the error about a
      // missing response stream.
      const json = isStream
        ? await readStreamedReply(call, response)
        : jsonSchema.catch({}).parse(await response.json().catch(() => ({})));
      return { response, json, timedOut: false };
    });
  } catch (failure) {
    // The caller's own stop must stay a rejection. Turned into a result, it would look like a
    // gateway that can't be reached.
    if (call.signal?.aborted) throw failure;
    return { json: {}, timedOut: true, failure: wordFailure(call, failure) };
  }
}

function gatewayRequest(call: ModelCall) {
  const { settings, context } = call;
  const role = classifySessionRole(context.pinnedGoal, {
    directorQaEnabled: settings.directorQaEnabled,
    configuredCodingMode: context.projectExecutionMode,
  });
  return {
    address: call.baseUrl,
    headers: {
      "X-User-Email": getAccountEmail(),
      "X-Vyra-Client": getShellBridge() ? "desktop-shell" : "web-browser",
      "X-Device-Install-Id": getDeviceInstallId(),
    },
    body: {
      model: normalizeGeminiModel(call.model),
      stream: true,
      codingExecutionMode: role.cloudCodingExecutionMode,
      botRole: role.playbookBotRole,
      payload: toGeminiRequest(call),
    },
  };
}

/** Brings a streamed reply into the shape of one that came whole. */
async function readStreamedReply(call: ModelCall, response: Response): Promise<GatewayChatResult["json"]> {
  let last: Record<string, unknown> = {};
  for await (const event of readReplyEvents(call, response, eventSchema)) {
    call.reply.think(event.thoughtChunk);
    call.reply.add(event.textChunk);
    // Stays empty when no event says `done`; then neither the end nor any token counts are known.
    if (event.done) last = event;
  }
  const candidates = [{ content: { parts: [{ text: call.reply.text }] } }];
  // The order matters: the closing event may override `ok`, so that a late failure is seen, but
  // `data` comes last and is always built from the text that has arrived.
  return { ok: true, streamedViaSse: true, ...last, data: { candidates, usageMetadata: last["usageMetadata"] } };
}
