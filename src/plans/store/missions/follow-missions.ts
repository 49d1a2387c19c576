import type { PlanArtifact, PlanChecklistItem } from "#common/plans/plan-record.ts";
import type { MissionChecklistItem } from "#conversation/ledger/ledger-record.ts";
import { missionLabelOf } from "#conversation/ledger/mission-checklist.ts";
import { getMissionLedger, onMissionLedgerChange } from "#conversation/ledger/mission-ledger.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { changePlan } from "../change-plan.ts";
import { headOf, progressOf, withSteps } from "../plan-revision.ts";
import { plansOfChat } from "../plan-store.ts";
import { noteMissionSteps, planOfMission } from "./plan-missions.ts";

/** The agent may report several steps at a time; each save is a write to the disk. */
const bundledMs = 250;

/** Ticks the steps of a plan that the agent reports done in its mission. Gives back what ends that. */
export function followMissions(): () => void {
  const moved = new Map<string, MovedSteps>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const takeOver = () => {
    timer = undefined;
    for (const [sessionId, steps] of moved) takeOverSteps(sessionId, steps);
    moved.clear();
  };
  const end = onMissionLedgerChange(({ sessionId, steps }) => {
    const stepIds = noteMissionSteps(sessionId, steps);
    if (stepIds.length === 0) return;
    const task = getTaskAtWork();
    moved.set(sessionId, {
      stepIds: new Set([...(moved.get(sessionId)?.stepIds ?? []), ...stepIds]),
      request: task?.sessionId === sessionId ? task.replyId : undefined,
    });
    timer ??= setTimeout(takeOver, bundledMs);
  });
  return () => {
    end();
    clearTimeout(timer);
    takeOver();
  };
}

interface MovedSteps {
  stepIds: ReadonlySet<string>;
  /** The change of files that has done them. */
  request: string | undefined;
}

function takeOverSteps(sessionId: string, { stepIds, request }: MovedSteps): void {
  const key = planOfMission(sessionId)
    ?? plansOfChat(sessionId).find((plan) => plan.status !== "superseded" && plan.totalSteps > 0 && !plan.requiresApproval);
  if (!key) return;
  // The mission as it stands when the plan's turn comes: the owner may have ticked a step meanwhile.
  void changePlan(key, (plan) => {
    if (!plan) return { reason: "This plan isn't there any more." };
    const { goalSummary, missionChecklist = [] } = getMissionLedger(sessionId);
    // The end of a task says nothing of the steps that it left alone, unless the task was the whole plan, and none was ticked by itself.
    const endTicksAll = goalSummary.includes(plan.planId) && !missionChecklist.some(isTicked);
    return withMissionSteps(plan, missionChecklist.filter(({ id, verifiedDetail }) => stepIds.has(id) && (endTicksAll || !verifiedDetail)), request);
  }, sessionId);
}

/** By itself, and not with all others as its task ended. */
function isTicked({ status, verifiedDetail }: MissionChecklistItem): boolean {
  return status === "verified" && !verifiedDetail;
}

/** What is left of the plan at which the chat works, where its steps are ticked one by one. */
export function stepsLeftInPlan(sessionId: string): string[] {
  const { goalSummary, missionChecklist = [] } = getMissionLedger(sessionId);
  const planId = planOfMission(sessionId)?.planId;
  const isAtPlan = planId !== undefined && goalSummary.includes(planId) && missionChecklist.some(isTicked);
  return isAtPlan ? missionChecklist.filter(({ status }) => status !== "verified").map(({ label }) => label) : [];
}

function withMissionSteps(plan: PlanArtifact, items: readonly MissionChecklistItem[], request: string | undefined): PlanArtifact {
  const before = headOf(plan)?.checklist ?? [];
  // Ids only count the steps of a plan, so another mission has the same. Of those with the same words, the first one counts.
  const byWords = new Map(items.toReversed().map((item) => [wordsOf(item.label), item]));
  const byWordsAndId = new Map(items.map((item) => [`${item.id} ${wordsOf(item.label)}`, item]));
  const checklist = before.map((step): PlanChecklistItem => {
    const words = wordsOf(missionLabelOf(step.label));
    const item = byWordsAndId.get(`${step.id} ${words}`) ?? byWords.get(words);
    const status = item?.status === "verified" ? "done" : item?.status;
    return status && status !== step.status ? { ...step, status, doneFor: request } : step;
  });
  if (checklist.every((step, index) => step === before[index])) return plan;
  const progress = progressOf(checklist);
  return { ...withSteps(plan, checklist), status: progress === "approved" ? plan.status : progress };
}

function wordsOf(label: string): string {
  return label.trim().toLowerCase();
}
