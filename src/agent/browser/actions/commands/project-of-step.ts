/*
 * Finds a step's project by the working folder that its `cwd` and task give, and falls back on the
 * id of the task's own project only where no project is found for that folder.
 */
import { workingFolder } from "#agent/tools/working-folder.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { ToolStep } from "../tool-step.ts";

/** The one in whose folder a step works, as it stands now. */
export function projectOfStep({ action, task }: Pick<ToolStep, "action" | "task">): ProjectRecord | null {
  return projectInFolder(workingFolder(actionText(action, "cwd"), task)) ?? projectHub.findProject(task.project?.id ?? "");
}
