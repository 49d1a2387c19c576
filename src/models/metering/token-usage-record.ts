/** What one model call used and cost. */
export interface TokenUsageRecord {
  id: string;
  timestamp: number;
  provider: string;
  model: string;
  inputTokens: number;
  outputTokens: number;
  totalTokens: number;
  costUsd: number;
  durationMs: number;
  tokensPerSecond: number;
  /** Both counts came from the provider; otherwise they are estimates. */
  exactFromApi: boolean;
}
