import { z } from "zod";
import type { TokenUsageRecord } from "./token-usage-record.ts";

export const providerSpendSchema = z.object({
  inputTokens: z.number(),
  outputTokens: z.number(),
  totalTokens: z.number(),
  costUsd: z.number(),
  requestCount: z.number(),
  resetAt: z.number(),
});

/** What one provider was paid since `resetAt`. */
export type ProviderSpend = z.infer<typeof providerSpendSchema>;

/** The reply that streams in at this moment. */
export interface LiveStreamState {
  active: boolean;
  provider?: string;
  model?: string;
  estimatedInputTokens: number;
  liveOutputTokens: number;
  tokensPerSecond: number;
  /** 0 while nothing streams. */
  startedAt: number;
}

export interface MeterState {
  /** The last ones of all runs, oldest first. */
  records: readonly TokenUsageRecord[];
  /** Those of this run. */
  sessionRecords: readonly TokenUsageRecord[];
  sessionStartedAt: number;
  providerSpend: Readonly<Record<string, ProviderSpend>>;
  liveStream: LiveStreamState;
}
