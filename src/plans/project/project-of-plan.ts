import type { PlanSummary } from "#common/plans/plan-record.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { companyOfProject } from "../store/plan-company.ts";

/** By the plan's folder, for a company may have several projects. */
export function projectOfPlan({ companyEntityId, projectPath }: Pick<PlanSummary, "companyEntityId" | "projectPath">): ProjectRecord | undefined {
  return projectInFolder(projectPath) ?? projectHub.getState().projects.find((project) => companyOfProject(project) === companyEntityId);
}
