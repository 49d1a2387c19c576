import { companyOfProject } from "#plans/store/plan-company.ts";
import { findActivePlanForSession } from "#plans/store/plan-prompt.ts";
import { askForPlanView } from "#plans/store/plan-store.ts";
import { sendWindowEvent, type WindowEvents } from "#platform/windows/window-events.ts";
import { projectOnScreen } from "../sessions/project-on-screen.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { haltTurn } from "./halt-turn.ts";

/** The owner wants to change the plan before the agent goes on with it. */
export function pauseToEditPlan({ sessionId }: WindowEvents["daravor-pause-and-edit-plan"]): void {
  const turn = getRunningTurn();
  const isAtWork = turn?.sessionId === sessionId;
  if (isAtWork) haltTurn("ui_stop_button");
  const plan = findActivePlanForSession(sessionId, companyOfProject(isAtWork ? turn.task.project : projectOnScreen()));
  if (plan) askForPlanView(plan.planId, "editor");
  const { planId, companyEntityId, version } = plan ?? {};
  sendWindowEvent("daravor-open-right-dock", { tab: "plans", planId, companyEntityId, version });
}
