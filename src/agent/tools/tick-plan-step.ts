import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { setPlanStepStatus } from "#plans/store/owners-changes.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { findActivePlanForSession } from "#plans/store/plan-prompt.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";

/** The steps of a plan are named like this; those of the task itself never are. */
export function isPlanStep(stepKey: string): boolean {
  return /^plan_step_\d+$/.test(stepKey);
}

export async function tickPlanStep(
  stepId: string,
  status: ChecklistStep["status"] | undefined,
  { logActivity, task }: ExtendedToolContext,
): Promise<string> {
  const plan = findActivePlanForSession(task.sessionId, companyOfProject(task.project));
  if (!plan) return "⚠️ No plan is open, so it has no steps.";
  const changed = await setPlanStepStatus({ ...plan, stepId, status: status === "failed" ? "pending" : (status ?? "done") });
  if (!changed.ok) return `❌ The step was not ticked: ${changed.reason}`;
  const step = changed.fullPlan.revisions.at(-1)?.checklist.find(({ id }) => id === stepId);
  if (!step) return `⚠️ The plan "${plan.title}" has no ${stepId}.`;
  logActivity("set_task_checklist", `${plainLine(step.label)}: ${step.status}`);
  const { completedSteps, totalSteps } = changed.summary;
  return `✅ "${step.label}" is ${step.status} (${completedSteps} of ${totalSteps} steps are done).`;
}
