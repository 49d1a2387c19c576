import type { PlanKey } from "#common/plans/plan-record.ts";
import { withAttachedContext } from "#conversation/reply/pill-block.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { approvePlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { planKeyText } from "#plans/store/plan-key.ts";
import { headOf, sectionNotesOf } from "#plans/store/plan-revision.ts";
import { findWaitingPlan, workOnPlan } from "#plans/store/plan-store.ts";
import type { PlanChangeResult } from "#plans/store/plan-types.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { sendWindowEvent, type PlanApproval } from "#platform/windows/window-events.ts";
import { sendChatMessage } from "./send-chat-message.ts";

const underWay = observable<readonly string[]>([]);
/** The plans that the owner has given to the agent and that it hasn't finished with, by their keys. */
export const plansUnderWay: Observable<readonly string[]> = underWay;

/** The owner's yes: from now on the agent works on the plan. */
export async function approvePlan({ planId, companyEntityId }: PlanKey): Promise<PlanChangeResult> {
  const approved = await approvePlanArtifact({ planId, companyEntityId });
  if (approved.ok) sendWindowEvent("daravor-execute-approved-plan", { planId, companyEntityId, dispatchedToZerudoravoz: false });
  return approved;
}

/** His yes without a name means the plan that waits. */
export async function approveWaitingPlan(): Promise<void> {
  const plan = findWaitingPlan();
  if (plan) await approvePlan(plan);
}

export async function executeApprovedPlan(approval: PlanApproval): Promise<void> {
  const key = planKeyText(approval);
  underWay.update((keys) => [...keys, key]);
  try {
    await workOnApprovedPlan(approval);
  } finally {
    underWay.update((keys) => keys.toSpliced(keys.indexOf(key), 1));
  }
}

/** The agent sets to work in the chat that the plan comes from, or stands by while a coding program does the work. */
async function workOnApprovedPlan({ planId, companyEntityId, dispatchedToZerudoravoz }: PlanApproval): Promise<void> {
  const plan = await fetchPlanArtifact(planId, companyEntityId);
  if (!plan) return;
  const { title, version, sessionId } = plan;
  // The title is the model's: it doesn't belong to what the owner says with his click.
  const approved = `✅ Approved Blueprint (Plan v${version}, id: ${planId})`;
  const task = dispatchedToZerudoravoz
    ? `${approved} and dispatched the build directive directly to Zerudoravoz over the bridge. Confirm what milestone was just handed off to Zerudoravoz (do not edit application source files yourself) and stand by for its fix_ready signal.`
    : `${approved}. Execute the phased checklist step-by-step now and verify each milestone.`;
  const notes = sectionNotesOf(headOf(plan));
  const prompt = notes ? `${task}\n\nIncorporate the attached section notes during execution.` : task;
  // The owner may have approved it from another chat, and wants to see what comes of it.
  if (findSession(sessionId)) chatStore.setActiveSession(sessionId);
  workOnPlan(plan);
  await sendChatMessage(withAttachedContext(prompt, notes && `[@plan Section Notes]:\n${notes}`), undefined, {
    ownersWords: prompt,
    compactDisplayLabel: `✅ Approved “${title}”`,
  });
}
