import { z } from "zod";

export const tokenUsageRecordSchema = z.object({
  id: z.string(),
  timestamp: z.number(),
  provider: z.string(),
  model: z.string(),
  inputTokens: z.number(),
  outputTokens: z.number(),
  totalTokens: z.number(),
  costUsd: z.number(),
  durationMs: z.number(),
  tokensPerSecond: z.number(),
  /** Both counts came from the provider; otherwise they are estimates. */
  exactFromApi: z.boolean(),
});

/** What one model call used and cost. */
export type TokenUsageRecord = z.infer<typeof tokenUsageRecordSchema>;
