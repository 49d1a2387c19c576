import type { Outcome } from "#common/operations/operation-types.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { turnBackChange, type ProjectChange, type TurnedWork } from "#projects/take-back.ts";
import { turnPlanSteps } from "../store/changes/owners-changes.ts";
import { plansAbout } from "../store/plan-store.ts";

/** Takes a change back, or brings it back. Whatever was ticked for it in the project's milestones and plans goes with it. */
export async function turnBackWork(change: ProjectChange): Promise<Outcome<TurnedWork>> {
  const turned = await turnBackChange(change);
  if (!turned.ok) return turned;
  const { cwd, chat } = change;
  const project = projectHub.getState().projects.find(({ path }) => path === cwd);
  const milestones = project ? await projectHub.turnMilestones(project.id, turned.change) : [];
  for (const { planId, companyEntityId } of plansAbout(cwd, chat)) await turnPlanSteps({ ...turned.change, planId, companyEntityId });
  return { ...turned, milestones };
}
