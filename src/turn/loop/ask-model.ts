/*
 * Sends one step's request to a language model and hands the reply on piece by piece as it
 * arrives. The conversation is compacted first, and the settings give the provider and model. When
 * a hosted provider answers with status 429, the same messages may go once more, to the local
 * model. Both attempts run through the same streaming function, so stopping, usage counting and
 * the wait for the graphics processor work alike.
 */
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { decideRateLimitFallback } from "#models/clients/rate-limit-fallback.ts";
import type { ChatCompletion } from "#models/clients/stream-callbacks.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { GpuSlotError, withGpuSlot } from "#models/local/gpu-slots.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { compactRequestHistory } from "../context/compact-request-history.ts";
import type { TurnRun } from "../turn-run.ts";
import { ReplyStream } from "./reply-stream.ts";

interface ModelChoice {
  provider: ProviderId;
  model: string;
}

/** One request to the model; its reply is written into the turn's message as it streams in. */
export async function askModel(run: TurnRun, step: number): Promise<ChatCompletion> {
  const settings = loadSettings();
  const messages = compactRequestHistory(run.conversation);
  const chosen = chosenModel(settings);
  const completion = await stream(run, step, { messages, settings, chosen });
  // A 429 from the local model, any other status and a stopped run all go back to the caller as
  // they are.
  if (completion.status !== 429 || chosen.provider === "local" || run.isStopped) return completion;
  return askElsewhere(run, step, { messages, settings, chosen, refusal: completion });
}

interface ModelRequest {
  messages: ChatMessage[];
  settings: AppSettings;
  chosen: ModelChoice;
}

async function stream(run: TurnRun, step: number, { messages, settings, chosen }: ModelRequest): Promise<ChatCompletion> {
  // Made anew for each attempt, so a fallback does not write into the stream that the refused
  // request has already ended.
  const reply = new ReplyStream(run, step);
  const ask = () =>
    streamChatCompletion(
      messages,
      settings,
      chosen.provider,
      chosen.model,
      { onChunk: reply.add, onFinish: (_text, usage) => run.addUsage(usage) },
      run.signal,
    );
  try {
    // The await must stay: without it, the finally block would end the reply while chunks still
    // come in, and the catch would miss a rejected request.
    return await (chosen.provider === "local" ? withGpuSlot({ callerLabel: "chat_turn", signal: run.signal }, ask) : ask());
  } catch (error) {
    // Only a missing slot becomes a failed completion; other errors go up to the caller.
    if (!(error instanceof GpuSlotError)) throw error;
    return { ok: false, text: "", isAborted: run.isStopped, error: "The graphics processor is busy with other work. Try again in a moment." };
  } finally {
    reply.end();
  }
}

/** The provider has had enough of us. The local model helps out; nothing else is paid for without being asked. */
async function askElsewhere(run: TurnRun, step: number, request: ModelRequest & { refusal: ChatCompletion }): Promise<ChatCompletion> {
  const { ollamaOnline } = localModelHost.getProfile();
  const decision = decideRateLimitFallback({
    localOllamaAvailable: ollamaOnline,
    localOllamaModelId: localModelHost.resolveSessionResidentModel(),
    allowPaid429HostedFallback: false,
    paidFallbackCountThisSession: 0,
  });
  if (decision.action !== "route_local_ollama") return { ...request.refusal, error: `${request.refusal.error} ${decision.reason}` };
  const chosen: ModelChoice = { provider: "local", model: decision.targetModel ?? "" };
  chatStore.patchMessage(run.sessionId, run.replyId, { ...chosen, liveStepStatus: decision.reason });
  // The new choice stands after the spread, so it replaces the refused one while messages and
  // settings stay.
  return stream(run, step, { ...request, chosen });
}

export function chosenModel(settings: AppSettings): ModelChoice {
  return { provider: settings.activeProvider, model: settings.activeModel };
}
