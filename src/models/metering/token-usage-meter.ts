/*
 * Turns every reported model call into a record of tokens, cost and speed, and keeps the state
 * that shows them. A streamed reply is started, updated with its text so far, and then finished or
 * cancelled; other calls are recorded in one step. Each record goes into the session, the stored
 * list, the provider's total and the day's total. Stored records and provider totals reach the
 * state only through the subscriptions that start() sets up, so it has to run first.
 */
import { createId } from "#common/ids.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { summarizeBurn, type BurnSummary } from "./burn-summary.ts";
import { addToDaySpend } from "./day-spend.ts";
import type { LiveStreamState, MeterState } from "./meter-state.ts";
import { calculateCostUsd, getModelPricing } from "./model-pricing.ts";
import { providerSpend } from "./provider-spend.ts";
import { tokenUsageRecordSchema, type TokenUsageRecord } from "./token-usage-record.ts";

export interface FinishedStream {
  provider: string;
  model: string;
  settings: Pick<AppSettings, "providers">;
  /** The texts count where the provider gave no numbers. */
  estimatedInputText: string;
  outputText: string;
  exactInputTokens?: number;
  exactOutputTokens?: number;
  /**
   * A part of the input tokens, charged at the cached price.
   */
  cachedInputTokens?: number;
}

interface AuxiliaryUsageInput {
  provider?: string;
  model: string;
  inputTokens?: number;
  outputTokens?: number;
  /**
   * Replaces the calculated cost where it is above 0.
   */
  fixedCostUsd?: number;
}

const storedRecordCount = 500;
const billingResetFlag = "vyra_v4_post_6msg_window_billing_reset";
const noStream: LiveStreamState = {
  active: false,
  estimatedInputTokens: 0,
  liveOutputTokens: 0,
  tokensPerSecond: 0,
  startedAt: 0,
};

/** Counts what every model call uses and costs. */
export class TokenUsageMeter implements Observable<MeterState> {
  readonly #records = storedList({
    key: "daravor_token_records_v1",
    schema: tokenUsageRecordSchema,
    idOf: (record) => record.id,
    compare: (one, other) => one.timestamp - other.timestamp,
  });
  readonly #state = observable<MeterState>({
    records: [],
    sessionRecords: [],
    sessionStartedAt: Date.now(),
    providerSpend: {},
    liveStream: noStream,
  });
  /**
   * Both are taken from the state while the fields are set up, so they must stay below it.
   */
  readonly getState = this.#state.getState;
  readonly subscribe = this.#state.subscribe;

  /** Loads what earlier runs stored, and follows what this and other windows add. */
  start(): () => void {
    // The flag is stored with the first start, so the erasing happens once and later starts keep
    // what they find.
    if (keyValueStore.read(billingResetFlag) !== "true") {
      keyValueStore.write(billingResetFlag, "true");
      this.#records.update(() => []);
      providerSpend.clear();
    }
    const takeOver = () => this.#change({ records: this.#records.getState(), providerSpend: providerSpend.getState() });
    takeOver();
    const ends = [this.#records.subscribe(takeOver), providerSpend.subscribe(takeOver)];
    return () => ends.forEach((end) => end());
  }

  startStreamTracking(provider: string, model: string, estimatedInputText: string): void {
    const estimatedInputTokens = estimateTokens(estimatedInputText);
    // There is one live stream at a time: a new one takes the place of a running one, which then
    // leaves no record.
    this.#change({ liveStream: { ...noStream, active: true, provider, model, estimatedInputTokens, startedAt: Date.now() } });
  }

  /** Takes the whole text so far. */
  updateStreamProgress(outputText: string): void {
    const { liveStream } = this.getState();
    // Text that arrives after the reply was finished or cancelled must not bring it back.
    if (!liveStream.active) return;
    const liveOutputTokens = estimateTokens(outputText);
    const tokensPerSecond = speed(liveOutputTokens, Date.now() - liveStream.startedAt);
    this.#change({ liveStream: { ...liveStream, liveOutputTokens, tokensPerSecond } });
  }

  finishStreamTracking(stream: FinishedStream): TokenUsageRecord {
    const { liveStream } = this.getState();
    // At least 100 ms, so that an instant reply gets no absurd speed. Without a live stream the
    // time is unknown and taken as one second.
    const durationMs = liveStream.active ? Math.max(100, Date.now() - liveStream.startedAt) : 1000;
    // The live stream ends in the same change that adds the record, so listeners don't see the
    // reply counted twice or not at all.
    return this.#add(usageOf(stream, durationMs), noStream);
  }

  /** For replies that come in beside the chat's, several at once. */
  recordReply(stream: FinishedStream, durationMs: number): TokenUsageRecord {
    // The live stream stays as it is, since it belongs to another reply.
    return this.#add(usageOf(stream, durationMs));
  }

  cancelStreamTracking(): void {
    // What had streamed in by then is neither recorded nor charged.
    if (this.getState().liveStream.active) this.#change({ liveStream: noStream });
  }

  /** For calls that don't go through the streaming clients. */
  recordAuxiliaryUsage({ provider = "gemini", model, fixedCostUsd = 0, ...counts }: AuxiliaryUsageInput): TokenUsageRecord {
    // Missing counts become 25 in and 150 out, and a count of 0 is raised to 1. Without settings
    // the cost comes from the price lists, not from the owner's own prices.
    const inputTokens = Math.max(1, Math.round(counts.inputTokens ?? 25));
    const outputTokens = Math.max(1, Math.round(counts.outputTokens ?? 150));
    const calculatedCost = calculateCostUsd(inputTokens, outputTokens, getModelPricing(provider, model));
    return this.#add({
      id: createId("tok_aux", 4),
      provider,
      model,
      inputTokens,
      outputTokens,
      costUsd: fixedCostUsd > 0 ? fixedCostUsd : calculatedCost,
      durationMs: 500,
      tokensPerSecond: outputTokens * 2,
      exactFromApi: true,
    });
  }

  resetSessionStats(): void {
    // Stored records and all spend stay; only this window's session begins anew.
    this.#change({ sessionRecords: [], sessionStartedAt: Date.now() });
  }

  /**
   * Takes the provider out of this window's session, the stored records and the totals of all
   * browsers. What the day has cost stays as it is.
   */
  resetProviderSpend(provider: string): void {
    const withoutProvider = (records: readonly TokenUsageRecord[]) => records.filter((record) => record.provider !== provider);
    this.#change({ sessionRecords: withoutProvider(this.getState().sessionRecords) });
    this.#records.update(withoutProvider);
    providerSpend.reset(provider);
  }

  resetBillingCycle(provider = "gemini"): void {
    this.resetProviderSpend(provider);
  }

  getBurnSummary(provider: string, model: string, settings: Pick<AppSettings, "providers">): BurnSummary {
    return summarizeBurn(this.getState(), provider, model, settings, Date.now());
  }

  /**
   * Unless told otherwise, keeps the live stream. Records and provider totals aren't set in the
   * state here: they come back from the stores by way of takeOver.
   */
  #add(usage: Omit<TokenUsageRecord, "timestamp" | "totalTokens">, liveStream = this.getState().liveStream): TokenUsageRecord {
    const record = { ...usage, timestamp: Date.now(), totalTokens: usage.inputTokens + usage.outputTokens };
    this.#change({ sessionRecords: [...this.getState().sessionRecords, record], liveStream });
    // Drops the oldest beyond 500. The provider's total is kept apart, so it still includes what
    // the dropped ones cost.
    this.#records.update((records) => [...records, record].slice(-storedRecordCount));
    providerSpend.add(record);
    addToDaySpend(record.costUsd);
    return record;
  }

  /**
   * Replaces whole fields, so a change to the live stream has to bring all of its values.
   */
  #change(changes: Partial<MeterState>): void {
    this.#state.update((state) => ({ ...state, ...changes }));
  }
}

export const tokenUsageMeter = new TokenUsageMeter();

/** Fast enough for every piece of a reply: 3.8 characters are about a token. */
export function estimateTokens(text: string): number {
  return Math.ceil(text.length / 3.8);
}

function usageOf(stream: FinishedStream, durationMs: number): Omit<TokenUsageRecord, "timestamp" | "totalTokens"> {
  const { provider, model, settings, exactInputTokens, exactOutputTokens } = stream;
  // Each count is judged alone: an exact one may stand beside an estimate, and an exact 0 is kept.
  const inputTokens = isCount(exactInputTokens) ? exactInputTokens : estimateTokens(stream.estimatedInputText);
  const outputTokens = isCount(exactOutputTokens) ? exactOutputTokens : estimateTokens(stream.outputText);
  const pricing = getModelPricing(provider, model, settings);
  return {
    id: createId("tok", 4),
    provider,
    model,
    inputTokens,
    outputTokens,
    costUsd: calculateCostUsd(inputTokens, outputTokens, pricing, stream.cachedInputTokens),
    durationMs,
    tokensPerSecond: speed(outputTokens, durationMs),
    exactFromApi: isCount(exactInputTokens) && isCount(exactOutputTokens),
  };
}

function isCount(tokens: number | undefined): tokens is number {
  // Negative numbers and NaN fail too, and the text is then estimated instead.
  return tokens !== undefined && tokens >= 0;
}

function speed(tokens: number, durationMs: number): number {
  // Durations under 0.1 s count as 0.1 s, which also rules out dividing by zero. One decimal is
  // kept: 11 tokens in 300 ms give 36.7.
  return Math.round((tokens / Math.max(0.1, durationMs / 1000)) * 10) / 10;
}
