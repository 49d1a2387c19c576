import { createId } from "#common/ids.ts";
import type { PlanKey, PlanRevision, PlanSummary } from "#common/plans/plan-record.ts";
import { asksForPlan, wantsNewSeparatePlan } from "#conversation/intent/plan-requests.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { mergeBlueprintMarkdown, stepKeysOf } from "../../blueprint/merging/blueprint-merge.ts";
import { stepKey } from "../../blueprint/same-steps.ts";
import { findFetchedPlan } from "../fetch-plan.ts";
import { findPlanIdAtWork } from "../missions/plan-at-work.ts";
import { companyKeyOf } from "../plan-company.ts";
import { headOf } from "../plan-revision.ts";
import {
  findOpenPlan, findPlan, findPlanMeant, isCompanyUnlockedForNewPlan, isOpenPlan, loadPlansForCompany, nearestOf, plansOf,
} from "../plan-store.ts";
import type { PlanUpsertRequest } from "../plan-types.ts";

/** The tasks that have begun a plan of their own: the same words don't ask for yet another one. */
const tasksWithOwnPlan = new WeakSet<TaskFacts>();

interface WrittenPlan {
  title?: string;
  planId?: string;
  markdown: string;
  allowSectionRemovals?: boolean | undefined;
  companyEntityId: string;
  sessionId: string;
}

/** Whether a text is to be a plan of its own, and not another version of the open one. */
export function asksForOwnPlan(ownersWords: string, written: WrittenPlan, task: TaskFacts): boolean {
  const { title = "", planId, companyEntityId, sessionId } = written;
  if (findPlanElsewhere(planId, companyEntityId)) return false;
  // "Add a step to the booking plan, and write one for the market."
  if (!written.markdown && planId && plansOf(companyEntityId).some((plan) => isOpenPlan(plan) && plan.planId === planId.trim())) return false;
  if (isCompanyUnlockedForNewPlan(companyEntityId) && !isForOpenPlan(written, companyEntityId)) return true;
  if (wantsNewSeparatePlan(ownersWords) && !tasksWithOwnPlan.has(task)) return true;
  const open = findOpenPlan(companyEntityId, sessionId);
  if (!open || planId || !title) return false;
  // Next week's plan may have the name of this week's. Its steps aren't done yet.
  if (stepKey(open.title) === stepKey(title)) return written.markdown !== "" && open.completedSteps > 0 && asksForPlan(task.ownersWords) && !tasksWithOwnPlan.has(task);
  const isAskedFor = asksForPlan(ownersWords);
  const isNamed = findNamedPlan(companyEntityId, sessionId, title) !== undefined;
  // Single changes are meant for the plan that they name, whatever else is asked for.
  if (isAskedFor && !tasksWithOwnPlan.has(task) && !(isNamed && !written.markdown)) return true;
  // In another language, all of its steps read otherwise. No new plan has some that are done.
  const isRewritten = written.allowSectionRemovals && open.completedSteps > 0 && /\[x\]/i.test(written.markdown);
  if (isNamed || isRewritten) return false;
  return hasOtherSteps(written.markdown, open, isAskedFor || open.sessionId !== sessionId ? 1 : fewestSteps);
}

/** That another plan of the company was completed says nothing of the one that the task works on, or that is named by its id. */
function isForOpenPlan({ planId = "", sessionId = "" }: Pick<WantedPlan, "planId" | "sessionId">, companyEntityId: string): boolean {
  const meant = [planId.trim(), findPlanIdAtWork(sessionId)];
  return plansOf(companyEntityId).some((plan) => isOpenPlan(plan) && meant.includes(plan.planId));
}

/** What has fewer may be a section for the plan that the chat works on, such as a way back, unless steps of that would go for it. */
const fewestSteps = 3;

/** Another version keeps half of the steps at least. Plans of their own may share one, such as "Set a budget". */
function hasOtherSteps(markdown: string, open: PlanKey, fewest: number): boolean {
  const head = headOf(findFetchedPlan(open.planId, open.companyEntityId));
  const written = stepKeysOf(markdown);
  const known = new Set(head?.checklist.map(({ label }) => stepKey(label)));
  const kept = written.filter((step) => known.has(step));
  if (!head || written.length === 0 || known.size === 0 || kept.length * 2 >= Math.min(written.length, known.size)) return false;
  return written.length >= fewest || takesStepsFrom(head, markdown);
}

function takesStepsFrom({ markdown: originalMarkdown, version: baseVersion, checklist }: PlanRevision, stagedMarkdown: string): boolean {
  const left = new Set(stepKeysOf(mergeBlueprintMarkdown({ originalMarkdown, stagedMarkdown, baseVersion, pinnedInvariants: [] }).markdown));
  return checklist.some(({ label }) => !left.has(stepKey(label)));
}

export function noteOwnPlan(task: TaskFacts): void {
  tasksWithOwnPlan.add(task);
}

/** Models name plans by their titles as well. Of two "New checkout", the chat means its own. */
export function idOfPlan(name = "", companyEntityId: string, sessionId?: string): string {
  const wanted = name.trim();
  const named = stepKey(wanted);
  const plans = plansOf(companyEntityId);
  const isCalled = ({ title }: PlanSummary) => named !== "" && stepKey(title) === named;
  const meant = findPlanMeant(companyEntityId, sessionId);
  const plan = plans.find(({ planId }) => planId === wanted) ?? (meant && isCalled(meant) ? meant : nearestOf(plans.filter(isCalled), sessionId));
  return plan?.planId ?? wanted;
}

/** The open plan that a text or a change is meant for by its name. */
function findNamedPlan(companyEntityId: string, sessionId: string | undefined, ...names: string[]): PlanKey | undefined {
  const wanted = names.map(stepKey).filter(Boolean);
  return nearestOf(plansOf(companyEntityId).filter((plan) => isOpenPlan(plan) && wanted.includes(stepKey(plan.title))), sessionId);
}

interface WantedPlan extends Pick<PlanUpsertRequest, "planId" | "title" | "companyEntityId" | "sessionId" | "source" | "createNewSeparatePlan"> {
  /** Single changes, and no whole text. */
  isChange?: boolean;
}

/** Ids become names of files, and models think some up. */
const safeId = /^[\w-]{1,80}$/;

/** The plan that a text is saved to: what the agent writes for a closed plan goes on with the open one. */
export async function choosePlanIdForSave(wanted: WantedPlan): Promise<PlanKey> {
  const companyEntityId = companyKeyOf(wanted.companyEntityId);
  await loadPlansForCompany(companyEntityId);
  return findPlanElsewhere(wanted.planId, companyEntityId) ?? { companyEntityId, planId: choosePlanId(wanted, companyEntityId) };
}

/** Those that models think up may stand for a plan in each company. */
const uniqueId = /^plan_\d{13}_\w+$/;

/** The plan of another company that an id names: the chat may have turned to this one since it made that. */
export function findPlanElsewhere(planId = "", companyEntityId: string): PlanKey | undefined {
  const plan = uniqueId.test(planId.trim()) ? findPlan(planId.trim(), companyEntityId) : undefined;
  return plan?.companyEntityId === companyEntityId ? undefined : plan;
}

function choosePlanId(requested: WantedPlan, companyEntityId: string): string {
  const { planId = "", title = "", sessionId, source = "agent", createNewSeparatePlan, isChange = false } = requested;
  const wantedId = safeId.test(planId.trim()) ? planId.trim() : "";
  const wanted = plansOf(companyEntityId).find((plan) => plan.planId === wantedId);
  const isOwners = source === "advisor_critique" || source === "user_edit";
  if (createNewSeparatePlan || (!isOwners && isCompanyUnlockedForNewPlan(companyEntityId) && !isForOpenPlan(requested, companyEntityId))) {
    return wantedId && !wanted ? wantedId : createId("plan");
  }
  if (wantedId && (source === "user_edit" || (wanted && isOpenPlan(wanted)))) return wantedId;
  const open = findOpenPlan(companyEntityId, sessionId);
  const named = open && stepKey(open.title) === stepKey(title) ? open : findNamedPlan(companyEntityId, sessionId, planId, title);
  const done = open || wanted ? undefined : findDonePlan({ companyEntityId, planId, title, sessionId, isChange });
  return (named ?? open ?? done)?.planId ?? (wantedId || createId("plan"));
}

/** What is written while no plan is open may still belong to one that is done. */
function findDonePlan({ companyEntityId = "", planId = "", title = "", sessionId = "", isChange }: WantedPlan): PlanKey | undefined {
  const names = [planId, title].map(stepKey).filter(Boolean);
  const isCalled = (plan: PlanSummary) => names.includes(stepKey(plan.title));
  const plans = plansOf(companyEntityId);
  // "Add the flyers to it": to the plan that is named, else to the chat's own.
  if (isChange) return nearestOf(plans.filter((plan) => (names.length > 0 ? isCalled(plan) : plan.sessionId === sessionId)), sessionId);
  // The task that has done a plan writes it down once more at its end. Next week's may be called the same.
  const planIdAtWork = findPlanIdAtWork(sessionId);
  return plans.find((plan) => plan.planId === planIdAtWork && isCalled(plan));
}
