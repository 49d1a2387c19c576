/*
 * Builds the function that repeats a failed review, or null where it can't be repeated from here.
 * Both ways hand on the old review id.
 */
import { askArchitect } from "#plans/reviews/ask-architect.ts";
import { requestPlanAudit } from "#plans/reviews/plan-audit.ts";
import { reviewsState } from "#plans/reviews/records/review-state.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { chosenReviewer } from "#plans/reviews/reviewer/chosen-reviewer.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** Asks the same again, of whoever is chosen now. Null where only the agent can. */
export function retryOf(review: ArchitectReviewRecord): (() => Promise<{ reviewId?: string; error?: string }>) | null {
  const { reviewId, planId, gate, companyEntityId = companyOnScreen.getState() } = review;
  if (planId) {
    // The settings are read inside the function, so a reviewer chosen after the failure is the one
    // who gets the plan.
    return () => requestPlanAudit({ planId, companyEntityId, reviewIdOverride: reviewId, reviewerSource: chosenReviewer(loadSettings()).source });
  }
  // The question held in the state goes before the one on the record.
  const question = reviewsState.getState().questionById[reviewId] ?? review.userQuestion;
  return question && ["direct_followup", "plan_audit", "question"].includes(gate) ? () => askArchitect(question, reviewId) : null;
}
