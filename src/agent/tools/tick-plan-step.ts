import type { ChecklistStep } from "#bots/manager/checklist.ts";
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { someNames } from "#common/text/some-names.ts";
import { stepsNamed } from "#plans/blueprint/same-steps.ts";
import { setPlanStepStatus } from "#plans/store/changes/owners-changes.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { findActivePlanForSession, stepsInRequest } from "#plans/store/plan-prompt.ts";
import { findStepAgain, headOf } from "#plans/store/plan-revision.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { stepToMove } from "./step-status.ts";

/** The steps of a plan are named like this; those of the task itself never are. */
const planStepId = /^plan_step_\d+$/;
const mostNamed = 20;

/** Ticks the step of the open plan that has this id or these words. Null when they name none. */
export async function tickPlanStep(
  name: string,
  status: ChecklistStep["status"],
  { logActivity, task }: ExtendedToolContext,
): Promise<string | null> {
  const plan = findActivePlanForSession(task.sessionId, companyOfProject(task.project));
  const unknown = planStepId.test(name) ? `⚠️ ${plan ? `The plan "${plan.title}" has no ${name}` : "No plan is open, so it has no steps"}.` : null;
  if (!plan) return unknown;
  const findIn = (steps: readonly PlanChecklistItem[] = []) =>
    steps.find(({ id }) => id === name) ?? stepToMove(stepsNamed(steps, name), status);
  // The reply may have added the step just before.
  const step = findIn(stepsInRequest(plan)) ?? findIn(headOf(await fetchPlanArtifact(plan.planId, plan.companyEntityId))?.checklist);
  if (!step) return unknown;
  const changed = await setPlanStepStatus({ ...plan, step, status: status === "failed" ? "pending" : status, request: task.replyId });
  if (!changed.ok) return `❌ The step was not ticked: ${changed.reason}`;
  const now = findStepAgain(headOf(changed.fullPlan)?.checklist ?? [], step);
  if (!now) return `⚠️ "${step.label}" isn't in the plan any more: the owner has changed it.`;
  logActivity("set_task_checklist", `${plainLine(now.label)}: ${now.status}`);
  const { completedSteps, totalSteps } = changed.summary;
  return `✅ "${now.label}" is ${now.status} (${completedSteps} of ${totalSteps} steps are done).`;
}

/** For a model that has called a step something else; "" where no plan is open. */
export async function describeOpenSteps({ sessionId, project }: ExtendedToolContext["task"]): Promise<string> {
  const plan = findActivePlanForSession(sessionId, companyOfProject(project));
  const steps = headOf(plan && (await fetchPlanArtifact(plan.planId, plan.companyEntityId)))?.checklist ?? [];
  const open = steps.filter(({ status }) => status !== "done").map(({ label }) => `"${label}"`);
  return open.length > 0 ? ` The plan's open steps: ${someNames(open, mostNamed)}.` : "";
}
