/*
 * Works out from the meter's state what one provider and the whole run have cost, how fast tokens
 * and money go, and how long the credit lasts. The stream still running is priced first and added
 * to the finished records, so the figures move during a reply. The rates and the average per turn
 * then feed the credit estimate. Nothing is stored or changed here, and the caller passes the time
 * in.
 */
import type { AppSettings, ProviderSettings } from "#settings/app-settings.ts";
import { ProviderCatalog, type ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { calculateCostUsd, getModelPricing, type ModelPricing } from "./model-pricing.ts";
import type { LiveStreamState, MeterState } from "./meter-state.ts";
import type { TokenUsageRecord } from "./token-usage-record.ts";

/** What the owner spends on one provider and altogether. Null where nothing can be said. */
export interface BurnSummary {
  provider: string;
  providerName: string;
  model: string;
  pricing: ModelPricing;

  /** Of this run, all providers together. */
  sessionInputTokens: number;
  sessionOutputTokens: number;
  sessionTotalTokens: number;
  sessionCostUsd: number;
  sessionRequests: number;

  /** Since the provider's totals were last reset. */
  providerInputTokens: number;
  providerOutputTokens: number;
  providerTotalTokens: number;
  providerCostUsd: number;
  providerRequests: number;
  providerResetAt: number | null;

  /** Over the last quarter of an hour. */
  tokensPerMinute: number;
  costPerMinuteUsd: number;
  /** Over the whole run. */
  tokensPerHour: number;
  costPerHourUsd: number;
  avgTokensPerTurn: number;
  avgCostPerTurnUsd: number;
  lastTokensPerSecond: number;

  creditBudgetUsd: number | null;
  remainingCreditsUsd: number | null;
  percentCreditsRemaining: number | null;
  /**
   * Whole turns at the average cost, rounded down; null without a credit balance or when a turn
   * costs nothing.
   */
  estimatedTurnsRemaining: number | null;
  estimatedHoursRemaining: number | null;

  liveStream: LiveStreamState;
  /** The last ones of all providers, newest first. */
  recentRecords: TokenUsageRecord[];
}

interface Usage {
  inputTokens: number;
  outputTokens: number;
  costUsd: number;
}

const rateWindowMs = 900_000;
const minuteMs = 60_000;
const hourMs = 3_600_000;

export function summarizeBurn(
  { records, sessionRecords, sessionStartedAt, providerSpend, liveStream }: MeterState,
  provider: string,
  model: string,
  settings: Pick<AppSettings, "providers">,
  now: number,
): BurnSummary {
  const pricing = getModelPricing(provider, model, settings);
  // All zeros unless a stream of this provider is running, so it can be added without a check.
  const live = liveUsage(liveStream, provider, pricing);
  const session = sum([...sessionRecords, live]);
  const spend = providerSpend[provider];
  const ofProvider = sum([...(spend ? [spend] : []), live]);
  // The running request counts as a turn once it has input tokens: four finished ones and a live
  // one make five, which matches the live usage within ofProvider.
  const providerRequests = (spend?.requestCount ?? 0) + (live.inputTokens > 0 ? 1 : 0);
  // Before the first request there is no average, so a turn of 1200 input and 400 output tokens is
  // priced in its place. That lets the remaining turns be estimated from the start.
  const avgCostPerTurnUsd = providerRequests ? ofProvider.costUsd / providerRequests : calculateCostUsd(1200, 400, pricing);
  const rates = burnRates({ sessionRecords, sessionStartedAt, liveStream, live, session, now });
  // The provider is any string, so its settings may be absent; the balance is then undefined and
  // the credit fields become null.
  const { creditBalanceUsd } = (settings.providers as Partial<Record<string, ProviderSettings>>)[provider] ?? {};

  return {
    provider,
    providerName: (ProviderCatalog as Partial<Record<string, ProviderCatalogEntry>>)[provider]?.name ?? provider,
    model,
    pricing,
    sessionInputTokens: session.inputTokens,
    sessionOutputTokens: session.outputTokens,
    sessionTotalTokens: tokensOf(session),
    sessionCostUsd: session.costUsd,
    sessionRequests: sessionRecords.length + (liveStream.active ? 1 : 0),
    providerInputTokens: ofProvider.inputTokens,
    providerOutputTokens: ofProvider.outputTokens,
    providerTotalTokens: tokensOf(ofProvider),
    providerCostUsd: ofProvider.costUsd,
    providerRequests,
    providerResetAt: spend?.resetAt ?? null,
    ...rates,
    avgTokensPerTurn: providerRequests ? Math.round(tokensOf(ofProvider) / providerRequests) : 0,
    avgCostPerTurnUsd,
    lastTokensPerSecond: lastSpeed(liveStream, sessionRecords, records.filter((record) => record.provider === provider)),
    ...creditLeft(creditBalanceUsd, ofProvider.costUsd, avgCostPerTurnUsd, rates.costPerHourUsd),
    liveStream: { ...liveStream },
    recentRecords: records.slice(-15).toReversed(),
  };
}

function liveUsage(stream: LiveStreamState, provider: string, pricing: ModelPricing): Usage {
  // The pricing passed in belongs to the asked provider, so another provider's stream must not be
  // priced with it.
  if (!stream.active || stream.provider !== provider) return { inputTokens: 0, outputTokens: 0, costUsd: 0 };
  const { estimatedInputTokens: inputTokens, liveOutputTokens: outputTokens } = stream;
  return { inputTokens, outputTokens, costUsd: calculateCostUsd(inputTokens, outputTokens, pricing) };
}

function burnRates({ sessionRecords, sessionStartedAt, liveStream, live, session, now }: {
  sessionRecords: readonly TokenUsageRecord[];
  sessionStartedAt: number;
  liveStream: LiveStreamState;
  live: Usage;
  session: Usage;
  now: number;
}) {
  const recent = sessionRecords.filter(({ timestamp }) => timestamp >= now - rateWindowMs);
  // Relies on the records being in order of time, oldest first.
  const [oldest] = recent;
  // With no recent record and no stream the run counts as idle. The hourly rates are zero as well,
  // and creditLeft then gives no remaining hours.
  if (!oldest && !liveStream.active) return { tokensPerMinute: 0, costPerMinuteUsd: 0, tokensPerHour: 0, costPerHourUsd: 0 };
  // A record's timestamp less its duration gives the start of the request. If the oldest ended 10
  // minutes ago and took 2, the window is 12 minutes long.
  const windowStart = oldest ? oldest.timestamp - oldest.durationMs : liveStream.startedAt;
  // At least one minute, so a short start isn't blown up: 3000 tokens in 20 seconds give 3000 a
  // minute, not 9000.
  const minutes = Math.max(1, (now - windowStart) / minuteMs);
  // At least a quarter of an hour, for the same reason: $0.05 spent in the first 3 minutes gives
  // $0.20 an hour, not $1.00.
  const hours = Math.max(0.25, (now - sessionStartedAt) / hourMs);
  const inWindow = sum([...recent, live]);
  return {
    tokensPerMinute: Math.round(tokensOf(inWindow) / minutes),
    costPerMinuteUsd: inWindow.costUsd / minutes,
    tokensPerHour: Math.round(tokensOf(session) / hours),
    costPerHourUsd: session.costUsd / hours,
  };
}

function creditLeft(balance = 0, spentUsd: number, costPerTurn: number, costPerHour: number) {
  // Written as a negation so that NaN also ends here, along with zero and negative balances.
  if (!(balance > 0)) {
    return {
      creditBudgetUsd: null,
      remainingCreditsUsd: null,
      percentCreditsRemaining: null,
      estimatedTurnsRemaining: null,
      estimatedHoursRemaining: null,
    };
  }
  // Never below zero when more was spent than the balance. With a balance of $10, $4 spent, $0.25
  // a turn and $1.50 an hour, $6 or 60 percent remain, enough for 24 turns or 4 hours.
  const remaining = Math.max(0, balance - spentUsd);
  return {
    creditBudgetUsd: balance,
    remainingCreditsUsd: remaining,
    percentCreditsRemaining: Math.min(100, (remaining / balance) * 100),
    estimatedTurnsRemaining: costPerTurn > 0 ? Math.floor(remaining / costPerTurn) : null,
    estimatedHoursRemaining: costPerHour > 0 ? remaining / costPerHour : null,
  };
}

function lastSpeed(
  liveStream: LiveStreamState,
  sessionRecords: readonly TokenUsageRecord[],
  ofProvider: readonly TokenUsageRecord[],
): number {
  if (liveStream.active) return liveStream.tokensPerSecond;
  // The newest record is the last one. The run's latest request wins whichever provider it went
  // to; the provider's older records count only while the run has none.
  return (sessionRecords.at(-1) ?? ofProvider.at(-1))?.tokensPerSecond ?? 0;
}

/**
 * Reads just these three fields, so usage records, stored totals and live usage can be added
 * alike. An empty list gives zeros.
 */
function sum(usages: readonly Usage[]): Usage {
  const total = (field: keyof Usage) => usages.reduce((amount, usage) => amount + usage[field], 0);
  return { inputTokens: total("inputTokens"), outputTokens: total("outputTokens"), costUsd: total("costUsd") };
}

function tokensOf({ inputTokens, outputTokens }: Usage): number {
  return inputTokens + outputTokens;
}
