/*
 * Decides how a review looks: a label, tone and icon for its state, and one line of facts about
 * its run. The list and the detail both take their style from here, so that a review looks the
 * same in either place.
 */
import { CircleCheck, CircleX, LoaderCircle, TriangleAlert, type LucideIcon } from "lucide-react";
import { formatReviewerLabel } from "#plans/reviews/review-labels.ts";
import type { ArchitectReviewRecord, ReviewVerdict } from "#plans/reviews/review-types.ts";
import { formatCost, formatDuration } from "../chat/message/format-usage.ts";
import type { Tone } from "../kit/tone.ts";

interface VerdictStyle {
  label: string;
  tone: Tone;
  icon: LucideIcon;
}

const styles: Record<ReviewVerdict, VerdictStyle> = {
  approved: { label: "Approved", tone: "done", icon: CircleCheck },
  warnings: { label: "Adjustments Needed", tone: "waiting", icon: TriangleAlert },
  critical: { label: "Critical Risk", tone: "failed", icon: CircleX },
  error: { label: "Reviewer Error", tone: "failed", icon: CircleX },
  streaming: { label: "Reviewing Live...", tone: "running", icon: LoaderCircle },
};

/** An answer to "Ask ChatGPT for five names" judges nothing. */
const answerStyles: Record<ArchitectReviewRecord["status"], VerdictStyle> = {
  streaming: { ...styles.streaming, label: "Answering..." },
  completed: { ...styles.approved, label: "Answered" },
  error: { ...styles.error, label: "No answer" },
};

/**
 * For these two gates the verdict is ignored and the status decides: a completed question reads
 * "Answered", even if its verdict is "warnings".
 */
export function verdictStyle({ gate, status, verdict }: Pick<ArchitectReviewRecord, "gate" | "status" | "verdict">): VerdictStyle {
  return gate === "question" || gate === "stuck_dom_rescue" ? answerStyles[status] : styles[verdict];
}

/** Who reviewed, how long it took and what it cost. */
export function describeReviewRun(review: ArchitectReviewRecord): string {
  const { durationMs, costUsd } = review;
  // Parts that are missing or zero become falsy and are filtered out, so no stray separator
  // remains. With a duration of 0 and a cost of 0, only the reviewer's label is left.
  return [formatReviewerLabel(review), durationMs && formatDuration(durationMs), costUsd > 0 && formatCost(costUsd)].filter(Boolean).join(" · ");
}
