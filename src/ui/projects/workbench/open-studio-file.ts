import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";

/** Shows a file of the project on screen, such as one that was clicked in the chat. */
export async function openStudioFile(path: string, line?: number): Promise<void> {
  void codeWorkbench.turnTo(projectOnScreen()?.path ?? "");
  await codeWorkbench.openFile(path, line);
}
