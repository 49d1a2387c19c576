import { outsideDataNote } from "#common/guards/outside-data.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import type { RequestContext } from "#turn/context/request-context.ts";
import type { FinishedStream } from "../metering/token-usage-meter.ts";
import type { TokenUsageRecord } from "../metering/token-usage-record.ts";
import type { RequestMessage } from "./request-messages.ts";
import type { StreamCallbacks } from "./stream-callbacks.ts";
import type { ThinkingLevel } from "./thinking-level.ts";

/** One question to a model, with all that its provider's client needs. */
export interface ModelCall {
  provider: ProviderCatalogEntry;
  /** Without a slash at its end. */
  baseUrl: string;
  apiKey: string;
  model: string;
  settings: AppSettings;
  context: RequestContext;
  messages: RequestMessage[];
  /** All that the model reads, for estimates of its length. */
  inputText: string;
  reply: ModelReply;
  /** How long a cloud model thinks before it answers; where it is missing, as its provider has it. */
  thinking?: ThinkingLevel;
  /** How long a local model may take to read the question. */
  firstAnswerMs?: number;
  onSlowLoad?: StreamCallbacks["onSlowLoad"];
  canDescribePictures?: StreamCallbacks["canDescribePictures"];
  signal?: AbortSignal;
}

interface TokenCounts extends Pick<FinishedStream, "exactInputTokens" | "exactOutputTokens" | "cachedInputTokens"> {
  /** They are part of the output. */
  thoughtTokens?: number;
}

/** What has arrived of a reply. */
export class ModelReply {
  text = "";
  /** What the model told of its way to the text. */
  thoughts = "";
  /** As far as the provider told them. */
  tokens: TokenCounts = {};
  /** Of one that broke off or was stopped. */
  usage: TokenUsageRecord | undefined;
  /** The provider's word for why it ended there; nothing where the connection closed before. */
  endReason: string | undefined;
  readonly #onChunk: (delta: string) => void;
  readonly #onThought: (delta: string) => void;

  constructor(onChunk: (delta: string) => void, onThought: (delta: string) => void = () => {}) {
    this.#onChunk = onChunk;
    this.#onThought = onThought;
  }

  /** All that the provider is paid for. */
  get written(): string {
    return this.thoughts + this.text;
  }

  add(delta: string | undefined): void {
    if (!delta) return;
    this.text += delta;
    this.#onChunk(delta);
  }

  think(delta: string | undefined): void {
    if (!delta) return;
    this.thoughts += delta;
    this.#onThought(delta);
  }

  end(reason: string | undefined): void {
    this.endReason = reason || this.endReason;
  }

  /** Keeps the last count of each kind. */
  count(tokens: TokenCounts): void {
    const told = Object.entries(tokens).filter(([, amount]) => amount !== undefined);
    this.tokens = { ...this.tokens, ...Object.fromEntries(told) };
  }
}

/** For the meter: what came of the call so far is paid for, whether it ended well or not. */
export function meteredStreamOf({ provider, model, settings, inputText, reply }: ModelCall): FinishedStream {
  return { provider: provider.id, model, settings, estimatedInputText: inputText, outputText: reply.written, ...reply.tokens };
}

/** With what goes for the texts from outside that the request holds. */
export function withOutsideNote(context: RequestContext, messages: readonly RequestMessage[]): RequestContext {
  const note = outsideDataNote([systemTextOf(context), ...messages.map(({ text }) => text)]);
  return note ? { ...context, dynamicContext: [context.dynamicContext, note].filter(Boolean).join("\n\n") } : context;
}

/** For providers that take one text beside the conversation. What stays the same comes first, so that it can be cached. */
export function systemTextOf({ systemPrompt, dynamicContext }: RequestContext): string {
  return [systemPrompt, dynamicContext].filter(Boolean).join("\n\n");
}
