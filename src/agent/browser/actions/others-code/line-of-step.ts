import { projectRoot } from "#common/guards/programs/commands-in.ts";
import { workingFolder } from "#agent/tools/working-folder.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { ToolStep } from "../tool-step.ts";

type Step = Pick<ToolStep, "action" | "task">;

/** The command that a step runs, seen from the project's folder; "" for any other step. */
export function lineOf(step: Step): string {
  const { action, task } = step;
  if (!/^run_(?:local_script|command)$/.test(action.tool)) return "";
  const file = actionText(action, "filePath", "target");
  const line = actionText(action, "command") || (file && `"./${file}"`);
  // A section of the app may be worked on in a folder of its own.
  const paths = [task.project?.path, projectOfStep(step)?.path].flatMap((path) => path || []);
  return paths.reduce((text, path) => text.replaceAll(path, `/${projectRoot}`), line);
}

/** The one in whose folder it works, as it stands now. */
export function projectOfStep({ action, task }: Step): ProjectRecord | null {
  return projectInFolder(workingFolder(actionText(action, "cwd"), task)) ?? projectHub.findProject(task.project?.id ?? "");
}
