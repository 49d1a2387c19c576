import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { fadeSince } from "./fading.ts";

const mostRecords = 120;
const usualPrior = 2;
/** From so many hand-offs on the score says something. */
const leastReviews = 5;

const recordSchema = z.object({
  modelId: z.string(),
  roleLens: z.string(),
  stackCategory: z.string(),
  keptCount: z.number(),
  rejectedCount: z.number(),
  reviewCount: z.number(),
  lastUpdatedAtMs: z.number(),
});
/** How much of what a reviewer found the owner kept. */
type ReviewerReliabilityRecord = z.infer<typeof recordSchema>;
type Reviewer = Pick<ReviewerReliabilityRecord, "modelId"> & { roleLens?: string; stackCategory: string };

const stored = storedRecord<ReviewerReliabilityRecord[]>({
  key: "daravor_reviewer_reliability_v1", schema: entriesOf(recordSchema), initial: [],
});

/** The kind of work that a plan is about, as far as its id tells. */
export function stackCategoryOf(planSlug: string): string {
  return planSlug.split("_")[0] || "fullstack";
}

/** Counts a hand-off: what the owner kept of the run, and what he rejected. */
export function recordReviewerReliability(
  { keptCount, rejectedCount, nowMs = Date.now(), ...reviewer }: Reviewer & { keptCount: number; rejectedCount: number; nowMs?: number },
): readonly ReviewerReliabilityRecord[] {
  const key = keyOf(reviewer);
  if (!key.modelId) return stored.getState();
  const [kept, rejected] = [Math.max(0, keptCount), Math.max(0, rejectedCount)];
  stored.update((records) => {
    const index = records.findIndex((record) => isOf(record, key));
    const known = records[index];
    if (!known) return [...records, { ...key, keptCount: kept, rejectedCount: rejected, reviewCount: 1, lastUpdatedAtMs: nowMs }].slice(-mostRecords);
    const fade = fadeSince(known.lastUpdatedAtMs, nowMs);
    return records.with(index, {
      ...known,
      keptCount: known.keptCount * fade + kept,
      rejectedCount: known.rejectedCount * fade + rejected,
      reviewCount: known.reviewCount + 1,
      lastUpdatedAtMs: nowMs,
    });
  });
  return stored.getState();
}

/** `smoothedScore` goes from 0 to 1; without any record it is a half. */
export function scoreReviewerReliability(
  record: ReviewerReliabilityRecord, nowMs = Date.now(), priorKept = usualPrior, priorRejected = usualPrior,
) {
  const fade = fadeSince(record.lastUpdatedAtMs, nowMs);
  const [kept, rejected] = [record.keptCount, record.rejectedCount].map((count) => Math.max(0, count) * fade) as [number, number];
  return {
    eligibleForOverride: record.reviewCount >= leastReviews,
    decayedKept: toThreeDecimals(kept),
    decayedRejected: toThreeDecimals(rejected),
    smoothedScore: toThreeDecimals((kept + priorKept) / (kept + rejected + priorKept + priorRejected)),
  };
}

/** How much the owner trusts a reviewer, as far as that can be told yet. */
export function trustIn(reviewer: Reviewer): number {
  const record = stored.getState().find((known) => isOf(known, keyOf(reviewer)));
  const score = record && scoreReviewerReliability(record);
  return score?.eligibleForOverride ? score.smoothedScore : 0.5;
}

function keyOf({ modelId, roleLens, stackCategory }: Reviewer) {
  return {
    modelId: modelId.trim(),
    roleLens: (roleLens || "general").trim().toLowerCase(),
    stackCategory: stackCategory.trim().toLowerCase(),
  };
}

function isOf(record: ReviewerReliabilityRecord, key: ReturnType<typeof keyOf>): boolean {
  return record.modelId === key.modelId && record.roleLens === key.roleLens && record.stackCategory === key.stackCategory;
}

function toThreeDecimals(value: number): number {
  return Math.round(value * 1000) / 1000;
}
