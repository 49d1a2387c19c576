import type { PlanSummary } from "#common/plans/plan-record.ts";
import { findReview } from "#plans/reviews/records/review-state.ts";
import { companyKeyOf, companyOfProject } from "#plans/store/plan-company.ts";
import { findActivePlanForSession } from "#plans/store/plan-prompt.ts";
import { askForPlanView, plansOf } from "#plans/store/plan-store.ts";
import { sendWindowEvent, type WindowEvents } from "#platform/windows/window-events.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { haltTurn } from "./halt-turn.ts";

/** The owner wants to change the plan before the agent goes on with it. */
export function pauseToEditPlan({ sessionId, reviewId = "" }: WindowEvents["daravor-pause-and-edit-plan"]): void {
  const turn = getRunningTurn();
  const isAtWork = turn?.sessionId === sessionId;
  if (isAtWork) haltTurn("ui_stop_button");
  const plan = findReviewedPlan(reviewId)
    ?? findActivePlanForSession(sessionId, companyOfProject(isAtWork ? turn.task.project : projectOnScreen()));
  if (plan) askForPlanView(plan.planId, "editor");
  const { planId, companyEntityId, version } = plan ?? {};
  sendWindowEvent("daravor-open-right-dock", { tab: "plans", planId, companyEntityId, version });
}

/** The owner may read the review of another plan than the one at work. */
function findReviewedPlan(reviewId: string): PlanSummary | undefined {
  const { planId, companyEntityId } = findReview(reviewId) ?? {};
  return plansOf(companyKeyOf(companyEntityId)).find((plan) => plan.planId === planId);
}
