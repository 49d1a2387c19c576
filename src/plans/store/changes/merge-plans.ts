/*
 * Folds the current text of one plan into another plan of the same company and saves it as the
 * other's next revision. Both plans are first worked out from ids or titles, which needs the
 * company's plans to be loaded. The source is read before the change, the target inside the
 * callback of `changePlan`. Removing the source and showing the result wait until the change has
 * succeeded.
 */
import { mergeTwoPlans } from "../../blueprint/merging/blueprint-merge.ts";
import { changePlan, removePlan } from "../change-plan.ts";
import { fetchPlanArtifact } from "../fetch-plan.ts";
import { companyKeyOf } from "../plan-company.ts";
import { showSavedPlan } from "../plan-display.ts";
import { hasOutsideWords } from "../plan-origins.ts";
import { headOf, withNewRevision } from "../plan-revision.ts";
import { findPlanMeant, loadPlansForCompany, plansOf } from "../plan-store.ts";
import type { PlanChangeResult, PlanMergeRequest } from "../plan-types.ts";
import { idOfPlan } from "./choose-plan.ts";

const mostListedPlans = 12;

/** Takes one plan into another, as that one's next revision. */
export async function mergePlanArtifacts(request: PlanMergeRequest): Promise<PlanChangeResult> {
  const { gateMode, sessionId, projectPath } = request;
  const companyEntityId = companyKeyOf(request.companyEntityId);
  await loadPlansForCompany(companyEntityId);
  // An unknown name comes back from `idOfPlan` as it was given, so it is reported below together
  // with the list of plans.
  const sourceId = idOfPlan(request.sourcePlanId, companyEntityId, sessionId);
  const others = plansOf(companyEntityId).filter(({ planId }) => planId !== sourceId);
  // Without a named target, a sole other plan is taken: with plans A and B and source A, it is B.
  // Otherwise it is the plan that the chat means, which is turned down below if that is the source
  // itself.
  const [meant] = others.length === 1 ? others : [findPlanMeant(companyEntityId, sessionId)];
  const targetId = idOfPlan(request.targetPlanId, companyEntityId, sessionId) || meant?.planId;
  if (!targetId || !sourceId || targetId === sourceId) return { ok: false, reason: "Select two distinct plans to merge." };

  const source = await fetchPlanArtifact(sourceId, companyEntityId);
  const taken = headOf(source);
  if (!source || !taken) return { ok: false, reason: `Source plan "${sourceId}" could not be loaded. ${listPlans(companyEntityId)}` };
  const key = { companyEntityId, planId: targetId };
  const merged = await changePlan(key, (target) => {
    const head = headOf(target);
    if (!target || !head) return { reason: `Target plan "${targetId}" could not be loaded. ${listPlans(companyEntityId)}` };
    const title = request.mergedTitle?.trim() || target.title;
    const text = mergeTwoPlans({
      primaryMarkdown: head.markdown,
      secondaryMarkdown: taken.markdown,
      baseVersion: head.version,
      mergedTitle: title,
      pinnedInvariants: target.pinnedInvariants,
    });
    // Notes and steps of both plans go along, the target's first. A target at v4 gets the summary
    // "-> v5".
    return withNewRevision(key, target, text, {
      title,
      projectPath,
      gateMode,
      source: "plan_merge",
      hasReadOutside: hasOutsideWords(source),
      changeSummary: `Merged "${source.title}" into "${target.title}" -> v${head.version + 1}`,
      comments: [...head.comments, ...taken.comments],
      earlierSteps: [...head.checklist, ...taken.checklist],
    });
  }, sessionId);
  if (!merged.ok) return merged;
  if (request.deleteSourceAfterMerge) await removePlan(source);
  const policy = { attachInlineChatPointer: true, autoOpenRightDock: true, incrementUnreadBadge: false, leavesOwnerAtWork: true };
  showSavedPlan(merged.summary, policy, sessionId);
  return merged;
}

function listPlans(companyEntityId: string): string {
  const plans = plansOf(companyEntityId).slice(0, mostListedPlans).map(({ title, planId }) => `"${title}" (${planId})`);
  return `The plans are ${plans.join(", ")}.`;
}
