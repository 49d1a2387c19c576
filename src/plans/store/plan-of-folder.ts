import type { PlanSummary } from "#common/plans/plan-record.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import type { PlansWorkspaceSnapshot } from "./plan-types.ts";

/** A company may have another project, whose plans say nothing of this one. */
export function plansOfFolder(plans: readonly PlanSummary[], folder: string): PlanSummary[] {
  return plans.filter(({ projectPath }) => !projectPath || isSameFolder(projectPath, folder));
}

/** The plan at work in a project. */
export function planOfFolder({ plans, activePlanId }: Pick<PlansWorkspaceSnapshot, "plans" | "activePlanId">, folder: string): PlanSummary | undefined {
  const own = plansOfFolder(plans, folder);
  return own.find(({ planId }) => planId === activePlanId) ?? own[0];
}
