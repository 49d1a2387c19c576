import { createId } from "#common/ids.ts";
import type { PlanArtifact, PlanChecklistItem, PlanRevision } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { changePlan, removePlan, type PlanDeletion } from "../change-plan.ts";
import { findFetchedPlan } from "../fetch-plan.ts";
import { companyKeyOf } from "../plan-company.ts";
import { findStepAgain, headOf, progressOf, statusWith, withHeadChanged, withSteps } from "../plan-revision.ts";
import { isOpenPlan, setUnlockedForNewPlan } from "../plan-store.ts";
import type { PlanChangeResult } from "../plan-types.ts";

const longestNote = 1000;

/** Without a company it is a plan of the one on screen. */
interface OwnersPlan {
  planId: string;
  companyEntityId?: string;
}

export function togglePlanStep({ stepId, ...plan }: OwnersPlan & { stepId: string }): Promise<PlanChangeResult> {
  // Another window may have ticked it meanwhile, or put a step before it, and ids only count.
  const shown = headOf(findFetchedPlan(plan.planId, plan.companyEntityId))?.checklist.find(({ id }) => id === stepId);
  return changeStep(plan, (steps) => {
    const meant = shown ? findStepAgain(steps, shown) : steps.find(({ id }) => id === stepId);
    return meant && { ...meant, status: (shown ?? meant).status === "done" ? "pending" : "done", doneFor: undefined };
  });
}

/** For the agent, while it works on the plan. The step is the one that it has read, and `request` the change of files that has done it. */
export function setPlanStepStatus(
  { step, status, request, ...plan }: OwnersPlan & { step: PlanChecklistItem; status: PlanChecklistItem["status"]; request?: string | undefined },
): Promise<PlanChangeResult> {
  return changeStep(plan, (steps) => {
    const meant = findStepAgain(steps, step);
    return meant && { ...meant, status, doneFor: request };
  });
}

/** The files were put back to how they stood before a change, or after it: what was done with that is open again, or done. */
export function turnPlanSteps({ request, isTakenBack, ...plan }: OwnersPlan & { request: string; isTakenBack: boolean }): Promise<PlanChangeResult> {
  const isMeant = ({ doneFor, status }: PlanChecklistItem) => doneFor === request && (status === "done") === isTakenBack;
  return changeHead(plan, (before, { checklist }) => {
    if (!checklist.some(isMeant)) return before;
    const steps = checklist.map((step) => (isMeant(step) ? { ...step, status: isTakenBack ? ("pending" as const) : ("done" as const) } : step));
    return { ...withSteps(before, steps), status: statusWith(before, steps) };
  });
}

export async function addPlanComment(
  { comment, sectionHeading = "", ...plan }: OwnersPlan & { comment: string; sectionHeading?: string },
): Promise<PlanChangeResult> {
  const text = comment.trim();
  if (!text) return { ok: false, reason: "The note is empty." };
  if (text.length > longestNote) return { ok: false, reason: `This note has ${text.length} characters, and may have ${longestNote}. Make two of it.` };
  const heading = firstCharacters(sectionHeading.trim(), 120) || "General";
  const note = { id: createId("cmt", 4), sectionHeading: heading, comment: text, createdAt: Date.now() };
  return changeHead(plan, (before, { comments }) => withHeadChanged(before, { comments: [...comments, note] }));
}

export function removePlanComment({ commentId, ...plan }: OwnersPlan & { commentId: string }): Promise<PlanChangeResult> {
  return changeHead(plan, (before, { comments }) => {
    const kept = comments.filter(({ id }) => id !== commentId);
    // The plan keeps its place in the lists.
    return { ...withHeadChanged(before, { comments: kept }), updatedAt: before.updatedAt };
  });
}

/** The work on the plan may begin. With the version that the owner has read, his yes counts for no newer one. */
export function approvePlanArtifact({ version, ...plan }: OwnersPlan & { version?: number }): Promise<PlanChangeResult> {
  return changeHead(plan, (before, { checklist }) => {
    if (version !== undefined && before.version !== version) return { reason: `Version ${before.version} of this plan came in meanwhile. Read it before you approve it.` };
    return { ...withHeadChanged(before, { waitsForApproval: undefined }), status: progressOf(checklist), requiresApproval: false, neededNoApproval: undefined };
  });
}

/** Ticks all that is left, and lets the agent begin a new plan with its next one. */
export async function completePlanArtifact({ projectPath, ...plan }: OwnersPlan & { projectPath?: string }): Promise<PlanChangeResult> {
  const completed = await changeHead(plan, (before, { checklist }) => ({
    ...withSteps(before, checklist.map((step) => ({ ...step, status: "done" as const }))),
    status: "completed",
    requiresApproval: false,
    projectPath: projectPath || before.projectPath,
  }));
  if (completed.ok) setUnlockedForNewPlan(completed.summary, true);
  return completed;
}

/** The owner wants more of a plan that was done: what the agent writes for a closed one goes on with another. */
export function reopenPlanArtifact(plan: OwnersPlan): Promise<PlanChangeResult> {
  return changeHead(plan, (before) => (isOpenPlan(before) ? before : { ...before, status: "in_progress" }));
}

export function deletePlanArtifact(planId: string, companyEntityId?: string): Promise<PlanDeletion> {
  return removePlan({ planId, companyEntityId: companyKeyOf(companyEntityId) });
}

function changeStep(
  plan: OwnersPlan,
  change: (steps: readonly PlanChecklistItem[]) => PlanChecklistItem | undefined,
): Promise<PlanChangeResult> {
  return changeHead(plan, (before, { checklist }) => {
    const changed = change(checklist);
    if (!changed || checklist.find(({ id }) => id === changed.id)?.status === changed.status) return before;
    const steps = checklist.map((step) => (step.id === changed.id ? changed : step));
    return { ...withSteps(before, steps), status: statusWith(before, steps) };
  });
}

function changeHead(
  { planId, companyEntityId }: OwnersPlan,
  change: (plan: PlanArtifact, head: PlanRevision) => PlanArtifact | { reason: string },
): Promise<PlanChangeResult> {
  return changePlan({ planId, companyEntityId: companyKeyOf(companyEntityId) }, (plan) => {
    const head = headOf(plan);
    return plan && head ? change(plan, head) : { reason: "This plan isn't there any more." };
  });
}
