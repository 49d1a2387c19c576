import type { TokenUsageRecord } from "#models/metering/token-usage-record.ts";

export function formatDuration(durationMs: number): string {
  const seconds = Math.max(1, Math.round(durationMs / 1000));
  return seconds < 60 ? `${seconds} s` : `${Math.floor(seconds / 60)} min ${seconds % 60} s`;
}

/** "" for what costs nothing. */
export function formatCost({ costUsd, exactFromApi }: TokenUsageRecord): string {
  if (costUsd <= 0) return "";
  if (costUsd < 0.001) return "< $0.001";
  return `${exactFromApi ? "" : "≈ "}$${costUsd.toFixed(costUsd < 0.1 ? 3 : 2)}`;
}

export function describeUsage({ inputTokens, outputTokens, durationMs, exactFromApi }: TokenUsageRecord): string {
  const tokens = `${inputTokens.toLocaleString("en")} tokens read, ${outputTokens.toLocaleString("en")} written`;
  return `${exactFromApi ? "" : "About "}${tokens} in ${formatDuration(durationMs)}`;
}
