import { projectHub } from "#projects/hub/project-hub.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";

/** Shows a file of the open project, such as one that was clicked in the chat. */
export async function openStudioFile(path: string, line?: number): Promise<void> {
  void codeWorkbench.turnTo(projectHub.getActiveProject()?.path ?? "");
  await codeWorkbench.openFile(path, line);
}
