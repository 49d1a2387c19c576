import { recordUserStop } from "#conversation/ledger/mission-lifecycle.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { companyKeyOf, companyOnScreen } from "../../store/plan-company.ts";
import type { ArchitectReviewRecord, ReviewApplicationState } from "../review-types.ts";
import { refreshReviewCards } from "./review-display.ts";
import { allReviews, findReview, keepReview } from "./review-state.ts";

interface AppliedReviews {
  sessionId?: string;
  /** The one on screen when it is missing; "" for all. */
  companyEntityId?: string;
  /** The plan that was carried out. What was said of another one is still to be done. */
  planId?: string;
  /** Also those that had nothing to say against the plan or the code. */
  includeApprovedAudits?: boolean;
}

export function getReviewApplicationState({ applicationState }: ArchitectReviewRecord): ReviewApplicationState {
  return applicationState ?? "unapplied";
}

/** How far the owner has taken a critique over. Null for a review that is gone. */
export function setReviewApplicationState(
  reviewId: string, applicationState: ReviewApplicationState, { appliedPlanVersion }: { appliedPlanVersion?: number } = {},
): ArchitectReviewRecord | null {
  const review = findReview(reviewId);
  if (!review) return null;
  const isApplied = applicationState !== "unapplied";
  const changed = keepReview({
    ...review,
    applicationState,
    appliedPlanVersion: isApplied ? (appliedPlanVersion ?? review.appliedPlanVersion) : undefined,
    appliedAt: isApplied ? Date.now() : undefined,
  });
  refreshReviewCards(changed);
  return changed;
}

/** The code that carries what was taken over is in the project now. Gives the number of reviews that this closes. */
export function markInPlanReviewsAppliedLive(applied: AppliedReviews = {}): number {
  const meant = allReviews().filter((review) => isMeant(review, applied));
  for (const { reviewId } of meant) setReviewApplicationState(reviewId, "applied_live");
  return meant.length;
}

function isMeant(review: ArchitectReviewRecord, { sessionId, companyEntityId, planId, includeApprovedAudits }: AppliedReviews): boolean {
  const { status, verdict, gate } = review;
  const company = companyEntityId === "" ? "" : companyEntityId ? companyKeyOf(companyEntityId) : companyOnScreen.getState();
  const isElsewhere = (wanted: string | undefined, own: string | undefined) => Boolean(wanted && own && wanted !== own);
  if (status !== "completed" || isElsewhere(sessionId, review.sessionId) || isElsewhere(company, review.companyEntityId) || isElsewhere(planId, review.planId)) return false;
  const state = getReviewApplicationState(review);
  const isApprovedAudit = verdict === "approved" && (gate === "code_diff_audit" || gate === "plan_audit");
  return state === "in_plan" || Boolean(includeApprovedAudits && state === "unapplied" && isApprovedAudit);
}

/** The owner wants to put a critique into the plan before the agent goes on. */
export function pauseAgentToEditPlan({
  sessionId = "default_session",
  reviewId,
  reason = "Paused by user from Senior Architect Review to edit plan before coding",
}: { sessionId?: string; reviewId?: string; reason?: string }): void {
  recordUserStop(sessionId, "architect_review_pause_edit_plan");
  sendWindowEvent("daravor-pause-and-edit-plan", { sessionId, reviewId, reason });
}
