/*
 * Puts a reply's cost, tokens and duration into short texts: formatUsage for the line itself,
 * describeUsage for the longer explanation.
 */
import type { TokenUsageRecord } from "#models/metering/token-usage-record.ts";

export function formatDuration(durationMs: number): string {
  // Rounded before it is split, so 59,600 ms gives "1 min 0 s" and never "60 s". Anything shorter
  // counts as 1 s.
  const seconds = Math.max(1, Math.round(durationMs / 1000));
  return seconds < 60 ? `${seconds} s` : `${Math.floor(seconds / 60)} min ${seconds % 60} s`;
}

/** What it cost; for a free model, how much it was. */
export function formatUsage({ costUsd, exactFromApi, totalTokens }: TokenUsageRecord): string {
  if (costUsd <= 0) return `${totalTokens.toLocaleString("en")} tokens`;
  return `${exactFromApi || costUsd < 0.001 ? "" : "≈ "}${formatCost(costUsd)}`;
}

export function formatCost(costUsd: number): string {
  // Small sums keep a third decimal: 0.0456 gives "$0.046", 0.25 gives "$0.25".
  return costUsd < 0.001 ? "< $0.001" : `$${costUsd.toFixed(costUsd < 0.1 ? 3 : 2)}`;
}

export function describeUsage({ inputTokens, outputTokens, durationMs, exactFromApi }: TokenUsageRecord): string {
  const tokens = `${inputTokens.toLocaleString("en")} tokens read, ${outputTokens.toLocaleString("en")} written`;
  return `${exactFromApi ? "" : "About "}${tokens} in ${formatDuration(durationMs)}`;
}
