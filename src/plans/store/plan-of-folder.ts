import type { PlanSummary } from "#common/plans/plan-record.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import type { PlansWorkspaceSnapshot } from "./plan-types.ts";

/** The plan at work in a project: its company may have another one, whose plans say nothing of this. */
export function planOfFolder({ plans, activePlanId }: Pick<PlansWorkspaceSnapshot, "plans" | "activePlanId">, folder: string): PlanSummary | undefined {
  const own = plans.filter(({ projectPath }) => !projectPath || isSameFolder(projectPath, folder));
  return own.find(({ planId }) => planId === activePlanId) ?? own[0];
}
