import { z } from "zod";
import type { ContextFile } from "#common/operations/context-file-operations.ts";
import type { AppSettings } from "#settings/app-settings.ts";

/** What a review is about. */
const reviewGates = ["plan_audit", "code_diff_audit", "stuck_dom_rescue", "direct_followup", "question"] as const;
export type ReviewGate = (typeof reviewGates)[number];

/** A critique by a reviewer's model, as lists and chat messages keep it. The whole text is elsewhere. */
export const architectReviewRecordSchema = z.object({
  reviewId: z.string().min(1),
  sessionId: z.string(),
  companyEntityId: z.string().optional(),
  gate: z.enum(reviewGates),
  /** "web_ai" for an AI chat in a docked tab; anything else came over an API. */
  source: z.string(),
  provider: z.string(),
  model: z.string(),
  status: z.enum(["streaming", "completed", "error"]),
  verdict: z.enum(["streaming", "approved", "warnings", "critical", "error"]),
  /** Missing for "unapplied". */
  applicationState: z.enum(["unapplied", "in_plan", "applied_live"]).optional(),
  appliedPlanVersion: z.number().optional(),
  appliedAt: z.number().optional(),
  title: z.string(),
  /** The plan that was reviewed. */
  planId: z.string().optional(),
  /** Of several reviewers together: which of their reviews of this plan. */
  councilVersion: z.number().optional(),
  userQuestion: z.string().optional(),
  errorText: z.string().optional(),
  topBullets: z.array(z.string()),
  promptTokens: z.number().optional(),
  cachedTokens: z.number().optional(),
  thoughtsTokens: z.number().optional(),
  outputTokens: z.number().optional(),
  costUsd: z.number(),
  durationMs: z.number().optional(),
  savedFilePath: z.string().optional(),
  createdAt: z.number(),
});
export type ArchitectReviewRecord = z.infer<typeof architectReviewRecordSchema>;
export type ReviewVerdict = ArchitectReviewRecord["verdict"];
export type ReviewApplicationState = NonNullable<ArchitectReviewRecord["applicationState"]>;

/** What screens read. */
export interface ArchitectReviewSnapshot {
  /** Those of the company on screen, and those of none. */
  reviews: readonly ArchitectReviewRecord[];
  activeReviewId: string | null;
  unreadCount: number;
  streamingTextById: Readonly<Record<string, string>>;
  streamingThoughtById: Readonly<Record<string, string>>;
  questionById: Readonly<Record<string, string>>;
  errorTextById: Readonly<Record<string, string>>;
}

export type CheckpointMode = Exclude<ReviewGate, "direct_followup" | "question">;

export interface RunArchitectReviewOptions {
  mode: CheckpointMode;
  settings: AppSettings;
  sessionId: string;
  companyEntityId?: string;
  /** Goes on with a review that stands in the store already. */
  reviewIdOverride?: string;
  gateOverride?: Exclude<ReviewGate, CheckpointMode>;
  titleOverride?: string;
  planId?: string;
  userQuestion?: string;
  isBrowserInteractiveOrManualCoop?: boolean;
  goalSummary: string;
  /** What is to be reviewed. */
  dynamicPayload: string;
  question?: string;
  referenceFiles?: readonly ContextFile[];
  providerOverride?: string;
  modelOverride?: string;
  thinkingLevelOverride?: string;
  apiKeyOverride?: string;
  baseUrlOverride?: string;
  /** The owner himself has asked for this review. */
  explicitlyApproved?: boolean;
  /** For a step that is stuck on a page. */
  visibleDomIds?: readonly number[];
  screenshotBase64?: string;
  screenshotMimeType?: string;
  signal?: AbortSignal;
}

export type ArchitectReviewCallResult =
  | {
      ok: true;
      /** The critique. */
      text: string;
      provider: string;
      model: string;
      reviewId: string;
      costUsd: number;
      cachedTokens: number;
      /** Calls of this mission so far; callers show it as "call <n>/3". */
      missionCallCount: number;
    }
  | { ok: false; error: string; reviewId?: string };
