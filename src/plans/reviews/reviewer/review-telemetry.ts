/*
 * Keeps a short stored log of what reviews used. A call stamps the figures it is given with an id
 * and a time, appends them, drops what is too old, and prints the same figures to the debug
 * console.
 */
import { z } from "zod";
import { createId } from "#common/ids.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const entrySchema = z.object({
  id: z.string(),
  timestamp: z.number(),
  lane: z.string(),
  mode: z.string(),
  model: z.string(),
  thinkingLevel: z.string(),
  promptTokenCount: z.number(),
  cachedContentTokenCount: z.number(),
  uncachedInputTokens: z.number(),
  thoughtsTokenCount: z.number(),
  candidatesTokenCount: z.number(),
  costUsd: z.number(),
});
type ReviewTelemetryEntry = z.infer<typeof entrySchema>;

const mostEntries = 35;
const entries = storedRecord<readonly ReviewTelemetryEntry[]>({
  key: "daravor_review_telemetry_v1",
  schema: entriesOf(entrySchema),
  initial: [],
});

/** What the last reviews used, for whoever looks into their cost. */
export function recordReviewTelemetry(entry: Omit<ReviewTelemetryEntry, "id" | "timestamp">): void {
  // The cut comes after the append, so the newest entry stays: with 35 stored, the 36th pushes out
  // the first. Id and time come after the spread and so win over fields of the same name.
  entries.update((all) => [...all, { ...entry, id: createId("tel"), timestamp: Date.now() }].slice(-mostEntries));
  const { lane, mode, model, thinkingLevel, costUsd } = entry;
  console.debug(
    `[Vyra-Telemetry][${lane}:${mode}] model=${model} thinking=${thinkingLevel} prompt=${entry.promptTokenCount} cached=${entry.cachedContentTokenCount} uncached=${entry.uncachedInputTokens} thoughts=${entry.thoughtsTokenCount} out=${entry.candidatesTokenCount} cost=$${costUsd.toFixed(5)}`,
  );
}
