import type { PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { planKeyText } from "#plans/store/plan-key.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { plansUnderWay } from "#turn/answers/execute-approved-plan.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";

type GivenPlan = Pick<PlanSummary, "planId" | "companyEntityId" | "sessionId" | "projectPath" | "status" | "requiresApproval">;

/** Who works in a plan's chat or project at this moment; `isCarriedOut` where that is the plan itself, and not a word in it. */
export function usePlanAtWork(plan: GivenPlan): { isCarriedOut: boolean; isAgentAtWork: boolean; isProgramAtWork: boolean } {
  const isChatBusy = useServiceState(chatStore, ({ busySessionId }) => busySessionId === plan.sessionId);
  const isUnderWayHere = useServiceState(plansUnderWay, (keys) => keys.includes(planKeyText(plan)));
  const isUnderWay = useServiceState(chatStore, () => isOtherWindowReplying(plan.sessionId)) || isUnderWayHere;
  const isProgramAtWork = useServiceState(projectHub, () => projectHub.isVyraWriteBlockedByTurnBaton(projectInFolder(plan.projectPath)?.id));
  // A new version that waits for approval may come in the midst of the work.
  return { isCarriedOut: isUnderWay || isProgramAtWork, isAgentAtWork: (isChatBusy && plan.status === "in_progress") || (isUnderWay && !plan.requiresApproval), isProgramAtWork };
}
