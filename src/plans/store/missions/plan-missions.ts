import type { PlanArtifact, PlanKey } from "#common/plans/plan-record.ts";
import { syncMissionChecklist } from "#conversation/ledger/mission-checklist.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { inOpenChat } from "../../message-cards.ts";
import { isSamePlan } from "../plan-key.ts";
import { headOf } from "../plan-revision.ts";

/** The plan whose steps stand in a chat's mission. */
const plansOfMissions = chatFact<PlanKey | undefined>(undefined);
/** The status of a mission's steps by their ids. */
const stepsOfMissions = chatFact<ReadonlyMap<string, string>>(new Map());

/** Makes the steps of a plan that may be done the mission's. From then on its mission follows every change of them. */
export function passOnSteps(before: PlanArtifact | null, plan: PlanArtifact, sessionId: string): void {
  const checklist = headOf(plan)?.checklist ?? [];
  const isChanged = headOf(before)?.checklist !== checklist || before?.requiresApproval !== plan.requiresApproval;
  if (!isChanged || checklist.length === 0) return;
  const { companyEntityId, planId } = plan;
  if (!plan.requiresApproval) plansOfMissions.set(sessionId, { companyEntityId, planId });
  const steps = checklist.map(({ id, label, phase, status }) => ({ id, step: label, verification: phase, status }));
  for (const [missionId, key] of plansOfMissions.getState()) {
    if (!key || !isSamePlan(key, plan)) continue;
    // What else its ledger holds comes with the chat.
    inOpenChat(missionId, () => {
      noteMissionSteps(missionId, checklist);
      syncMissionChecklist(missionId, steps);
    });
  }
}

/**
 * Gives the ids of the steps that have moved since. The others say nothing of the plan: the owner may have ticked them
 * in another window.
 */
export function noteMissionSteps(sessionId: string, steps: readonly { id: string; status: string }[]): string[] {
  const before = stepsOfMissions.get(sessionId);
  stepsOfMissions.set(sessionId, new Map(steps.map(({ id, status }) => [id, status])));
  return steps.filter(({ id, status }) => before.get(id) !== status).map(({ id }) => id);
}

export function planOfMission(sessionId: string): PlanKey | undefined {
  return plansOfMissions.get(sessionId);
}
