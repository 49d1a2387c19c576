/*
 * Takes a model call from the chat history to the finished reply. The history is first made into a
 * call with its access, context and turns. That call is then streamed under the usage meter, for
 * local models inside a GPU slot. One `ModelReply` is shared by all steps and gathers the text as
 * it comes, so a failed call can still hand back what arrived. The inner steps throw, and only the
 * outermost function turns this into a result.
 */
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { requestContext } from "#platform/ports.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { longestGpuWorkMs, withGpuSlot } from "../local/gpu-slots.ts";
import { tokenUsageMeter } from "../metering/token-usage-meter.ts";
import type { TokenUsageRecord } from "../metering/token-usage-record.ts";
import { meteredStreamOf, ModelReply, systemTextOf, withOutsideNote, type ModelCall } from "./model-call.ts";
import { preparePictures } from "./model-pictures.ts";
import { wordFailure } from "./provider-request.ts";
import { accessTo, streamReply } from "./reach-provider.ts";
import { isCutShort } from "./reply-ending.ts";
import { toRequestMessages } from "./request-messages.ts";
import type { ChatCompletion, StreamCallbacks } from "./stream-callbacks.ts";

/**
 * Every streamed model call of the studio. Never rejects: a failure is told once, to `onError` and in the
 * result. `onError` hears nothing of a call that the caller's signal ended.
 */
export async function streamChatCompletion(
  messages: readonly ChatMessage[],
  settings: AppSettings,
  providerId: ProviderId,
  model: string,
  callbacks: StreamCallbacks,
  signal?: AbortSignal,
): Promise<ChatCompletion> {
  // The meter gets the whole text so far, the caller only the new piece.
  const reply: ModelReply = new ModelReply((delta) => {
    tokenUsageMeter.updateStreamProgress(reply.text);
    callbacks.onChunk(delta);
  });
  const provider = ProviderCatalog[providerId];
  try {
    // Inside the `try`, so that a missing key or a forbidden provider is told like any other
    // failure.
    const call = await prepareCall(messages, settings, providerId, model);
    const { onSlowLoad, canDescribePictures } = callbacks;
    // A function and not a running promise: neither the meter nor the request may start before the
    // GPU slot is granted.
    const stream = () => streamMetered({ ...call, reply, signal, onSlowLoad, canDescribePictures });
    const slot = { callerLabel: "model_reply", signal, leaseMaxHoldMs: longestGpuWorkMs };
    const usage = await (providerId === "local" ? withGpuSlot(slot, stream) : stream());
    callbacks.onFinish?.(reply.text, usage);
    return { ok: true, text: reply.text, usage, isCutShort: isCutShort(reply), isAborted: false };
  } catch (failure) {
    const { text, usage } = reply;
    // Asked before the failure is put into words, because an abort also arrives here as an error.
    // Text and usage are kept.
    if (signal?.aborted) return { ok: false, text, usage, isAborted: true };
    const { message: error, facts } = wordFailure({ provider }, failure);
    callbacks.onError?.(error);
    return { ok: false, text, usage, isAborted: false, error, ...facts };
  }
}

/**
 * Each start of the meter is matched by one finish or one cancel. The usage of a broken reply is
 * stored on `reply`, since the error that is thrown on can't carry it to the caller.
 */
async function streamMetered(call: ModelCall): Promise<TokenUsageRecord> {
  const { provider, model, inputText, reply } = call;
  const finish = () => tokenUsageMeter.finishStreamTracking(meteredStreamOf(call));
  tokenUsageMeter.startStreamTracking(provider.id, model, inputText);
  try {
    await streamReply(call);
  } catch (error) {
    // What came of it is paid for all the same.
    if (reply.written) reply.usage = finish();
    else tokenUsageMeter.cancelStreamTracking();
    throw error;
  }
  return finish();
}

async function prepareCall(
  messages: readonly ChatMessage[], settings: AppSettings, providerId: ProviderId, model: string,
): Promise<Omit<ModelCall, "reply">> {
  // Comes first, so that a call the settings don't allow ends before any work on context or
  // pictures.
  const access = accessTo(settings, providerId, model);
  const told = await requestContext.call(settings, messages);
  const turns = toRequestMessages(await preparePictures(messages));
  const context = withOutsideNote(told, turns);
  // What the meter takes as the input: the system text and the words of the turns, without the
  // picture data.
  const inputText = [systemTextOf(context), ...turns.map(({ text }) => text)].join("\n");
  return { ...access, context, messages: turns, inputText };
}
