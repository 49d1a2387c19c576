import { compactWithLedger } from "#conversation/ledger/ledger-compaction.ts";
import { withoutInventedResults } from "#conversation/protocol/read-reply.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { askWhileBusy } from "#models/clients/busy-service.ts";
import { isSizeRefusal } from "#models/clients/size-refusal.ts";
import { decideRateLimitFallback } from "#models/clients/rate-limit-fallback.ts";
import type { ChatCompletion } from "#models/clients/stream-callbacks.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { isPageClosing } from "#platform/windows/page-closing.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { isLocalOnly, type ModelChoice } from "#settings/chosen-model.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { inShort } from "../context/compact-request-history.ts";
import type { TurnRun } from "../turn-run.ts";
import { onceConnected } from "./lost-connection.ts";
import { canSeePictures, pictureReaderFor, withPicturesInWords } from "./pictures-in-words.ts";
import { ReplyStream } from "./reply-stream.ts";

interface ModelRequest {
  messages: readonly ChatMessage[];
  settings: AppSettings;
  chosen: ModelChoice;
}

/** One request to the model; its reply is written into the turn's message as it streams in. */
export async function askModel(run: TurnRun, messages: readonly ChatMessage[], chosen: ModelChoice): Promise<ChatCompletion> {
  const canSee = canSeePictures(chosen);
  const inWords = () => withPicturesInWords(run, messages, chosen);
  const request: ModelRequest = { settings: loadSettings(), messages: canSee ? messages : await inWords(), chosen };
  let completion = await askPatiently(run, request);
  if (!completion.ok && !run.isStopped && canSee && !canSeePictures(chosen)) {
    request.messages = await inWords();
    completion = await askPatiently(run, request);
  }
  // Only the next start can go on with the task.
  if (isPageClosing()) return new Promise(() => {});
  if (completion.ok || run.isStopped) return completion;
  if (request.chosen.provider === "local" && isPairedPhone()) return askInCloud(run, request, completion);
  if (completion.status === 429 && request.chosen.provider !== "local") return askElsewhere(run, request, completion);
  if (!isSizeRefusal(completion.error ?? "")) return completion;
  if (run.stepMessages.length > 0) return askInShort(run, request);
  // A prompt that is too long by itself is the owner's to shorten.
  const prompt = request.messages.slice(-1);
  const earlier = request.messages.slice(0, -1);
  return earlier.length > 0 ? askPatiently(run, { ...request, messages: [...earlier.map(inShort), ...prompt] }) : completion;
}

function askPatiently(run: TurnRun, request: ModelRequest): Promise<ChatCompletion> {
  // A local model needn't wait as long.
  const longestMs = hasLocalModel() ? 15_000 : undefined;
  const onBusy = (waitMs: number) => tellOfWait(run, request.chosen, waitMs);
  return onceConnected(run, request.chosen, () => askWhileBusy(() => stream(run, request), { signal: run.signal, longestMs, onBusy }));
}

function hasLocalModel(): boolean {
  const { ollamaOnline, installedOllamaModels } = localModelHost.getProfile();
  return ollamaOnline && installedOllamaModels.length > 0;
}

function tellOfWait(run: TurnRun, { provider }: ModelChoice, waitMs: number): void {
  if (run.isStopped) return;
  const liveStepStatus = `${ProviderCatalog[provider].name} is busy. It is asked again after ${Math.ceil(waitMs / 1000)} s.`;
  chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus });
}

async function stream(run: TurnRun, { messages, settings, chosen }: ModelRequest): Promise<ChatCompletion> {
  const reply = new ReplyStream(run);
  try {
    const completion = await streamChatCompletion(
      messages,
      settings,
      chosen.provider,
      chosen.model,
      {
        onChunk: reply.add,
        onSlowLoad: reply.tellOfLoading,
        onFinish: (_text, usage) => run.addUsage(usage),
        canDescribePictures: canSeePictures(chosen) && pictureReaderFor(chosen) !== "",
      },
      run.signal,
    );
    if (!completion.ok && completion.usage) run.addUsage(completion.usage);
    return { ...completion, text: withoutInventedResults(completion.text) };
  } finally {
    reply.end();
  }
}

/** The provider has had enough of us. The local model helps out; nothing else is paid for without being asked. */
async function askElsewhere(run: TurnRun, request: ModelRequest, refusal: ChatCompletion): Promise<ChatCompletion> {
  const decision = decideRateLimitFallback({
    localOllamaAvailable: hasLocalModel(),
    localOllamaModelId: localModelHost.resolveSessionResidentModel(),
    allowPaid429HostedFallback: false,
    paidFallbackCountThisSession: 0,
  });
  if (decision.action !== "route_local_ollama") return { ...refusal, error: `${refusal.error} ${decision.reason}` };
  const chosen: ModelChoice = { provider: "local", model: decision.targetModel ?? "" };
  run.stepPrefix = "";
  chatStore.patchMessage(run.sessionId, run.replyId, { ...chosen, liveStepStatus: decision.reason });
  return askPatiently(run, { ...request, chosen });
}

/** A phone has no model of its own. What its computer has written before it fell silent gives way to the new answer. */
async function askInCloud(run: TurnRun, request: ModelRequest, silence: ChatCompletion): Promise<ChatCompletion> {
  const { settings } = request;
  const provider = isCloudGatewayConnected() ? "gemini" : settings.providers.gemini_byok.apiKey.trim() ? "gemini_byok" : null;
  if (isLocalOnly(settings) || !provider) return silence;
  const chosen: ModelChoice = { provider, model: "" };
  chatStore.patchMessage(run.sessionId, run.replyId, { ...chosen, content: run.answer, liveStepStatus: "Your computer doesn't answer. Asking Gemini…" });
  return askPatiently(run, { ...request, chosen });
}

/** What pages and tools answered has outgrown the model: it goes on with the ledger and the last few messages, cut. */
async function askInShort(run: TurnRun, request: ModelRequest): Promise<ChatCompletion> {
  const { compactedMessages, summaryBanner } = compactWithLedger(run.sessionId, request.messages);
  chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus: summaryBanner.replace(/[*`]/g, "") });
  return askPatiently(run, { ...request, messages: compactedMessages });
}
