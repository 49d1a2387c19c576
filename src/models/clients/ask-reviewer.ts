import { firstCharacters } from "#common/text/first-characters.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { withoutTypedPasswords } from "#common/vault/typed-passwords.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { longestGpuWorkMs, withGpuSlot } from "../local/gpu-slots.ts";
import { tokenUsageMeter } from "../metering/token-usage-meter.ts";
import type { TokenUsageRecord } from "../metering/token-usage-record.ts";
import { askWhileBusy } from "./busy-service.ts";
import { meteredStreamOf, ModelReply, systemTextOf, withOutsideNote, type ModelCall } from "./model-call.ts";
import { ProviderError, wordFailure } from "./provider-request.ts";
import { accessTo, streamReply } from "./reach-provider.ts";
import { isCutShort } from "./reply-ending.ts";
import type { RequestImage } from "./request-messages.ts";
import type { ThinkingLevel } from "./thinking-level.ts";

/** One question to a model that knows nothing of the chat. */
export interface ReviewerQuestion {
  provider: ProviderId;
  /** Each of these three is the one in the settings when it is missing. Without a key of its own, a server gets an empty one. */
  model?: string;
  apiKey?: string;
  baseUrl?: string;
  system: string;
  prompt: string;
  images?: RequestImage[];
  thinkingLevel?: ThinkingLevel;
  signal?: AbortSignal;
  /** How long a busy service may keep the caller waiting before it is asked again. */
  patienceMs?: number;
  /** Every piece as it arrives. */
  onText?: (delta: string) => void;
  onThought?: (delta: string) => void;
}

/** `text` also holds what arrived of an answer that broke off, but nothing that the model has only thought. */
export type ReviewerAnswer = { text: string; thoughts: string } & (
  | { ok: true; isCutShort: boolean; usage: TokenUsageRecord; cachedTokens: number; thoughtTokens: number }
  | { ok: false; isAborted: boolean; error: string; status?: number; retryInMs?: number; isConnectionLost?: boolean }
);

/** Without a graphics processor, a model reads a long plan for minutes. */
const localReadingMs = 600_000;

/** Characters of answer and thoughts, far more than a review takes: a model that repeats itself goes on for ever. */
const longestAnswer = 300_000;

/** Leaves the live meter to the chat, so that several may run at once. Never rejects. */
export function askReviewer(question: ReviewerQuestion): Promise<ReviewerAnswer> {
  return askWhileBusy(() => askOnce(question), { signal: question.signal, longestMs: question.patienceMs });
}

async function askOnce(question: ReviewerQuestion): Promise<ReviewerAnswer> {
  const { provider: providerId, signal } = question;
  const passOn = (listener?: (delta: string) => void) => (delta: string) => {
    if (reply.text.length + reply.thoughts.length > longestAnswer) throw new ProviderError("The reviewer wrote on without end, and was stopped.");
    listener?.(delta);
  };
  const reply: ModelReply = new ModelReply(passOn(question.onText), passOn(question.onThought));
  try {
    const call = callFor(question, reply);
    const stream = () => streamMetered(call);
    const slot = { callerLabel: "reviewer", signal, leaseMaxHoldMs: longestGpuWorkMs };
    const usage = await (providerId === "local" ? withGpuSlot(slot, stream) : stream());
    const { cachedInputTokens: cachedTokens = 0, thoughtTokens = 0 } = reply.tokens;
    return { ok: true, text: stripThinkBlocks(reply.text).trim(), thoughts: reply.thoughts, isCutShort: isCutShort(reply), usage, cachedTokens, thoughtTokens };
  } catch (failure) {
    const { message: error, facts } = wordFailure({ provider: ProviderCatalog[providerId] }, failure);
    return { ok: false, text: firstCharacters(stripThinkBlocks(reply.text).trim(), longestAnswer), thoughts: reply.thoughts, isAborted: signal?.aborted ?? false, error, ...facts };
  }
}

function callFor(question: ReviewerQuestion, reply: ModelReply): ModelCall {
  const { provider, model = "", system, images = [], thinkingLevel, signal } = question;
  const prompt = withoutTypedPasswords(question.prompt);
  const messages: ModelCall["messages"] = [{ role: "user", text: prompt, images }];
  const context = withOutsideNote({ systemPrompt: system, dynamicContext: "", pinnedGoal: "", isContinuation: false }, messages);
  return {
    ...accessTo(settingsFor(question), provider, model),
    context,
    messages,
    inputText: `${systemTextOf(context)}\n${prompt}`,
    reply,
    thinking: thinkingLevel,
    firstAnswerMs: provider === "local" ? localReadingMs : undefined,
    signal,
  };
}

function settingsFor({ provider, apiKey, baseUrl }: ReviewerQuestion): AppSettings {
  const settings = loadSettings();
  const chosen = settings.providers[provider];
  return {
    ...settings,
    providers: {
      ...settings.providers,
      [provider]: { ...chosen, apiKey: apiKey?.trim() ?? chosen.apiKey, baseUrl: baseUrl?.trim() || chosen.baseUrl },
    },
  };
}

async function streamMetered(call: ModelCall): Promise<TokenUsageRecord> {
  const startedAt = Date.now();
  const record = () => tokenUsageMeter.recordReply(meteredStreamOf(call), Date.now() - startedAt);
  try {
    await streamThinking(call);
  } catch (failure) {
    // What came of it is paid for all the same.
    if (call.reply.written) record();
    throw failure;
  }
  return record();
}

/** Not every model can be told how long to think. */
async function streamThinking(call: ModelCall): Promise<void> {
  try {
    await streamReply(call);
  } catch (failure) {
    const isThinkingRefused = failure instanceof ProviderError && failure.facts.status === 400 && /think|reasoning/i.test(failure.message);
    if (!call.thinking || !isThinkingRefused) throw failure;
    await streamReply({ ...call, thinking: undefined });
  }
}
