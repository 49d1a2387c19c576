import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { projectOnScreen } from "#turn/sessions/project-on-screen.ts";

/** The project that the agent works in, else the one that is open; both are "" without any. */
export function activeProject(): { name: string; path: string } {
  const { projectInfo } = dockedBrowserAgent.getState();
  const open = projectOnScreen();
  return { name: projectInfo?.projectName || open?.name || "", path: projectInfo?.projectPath || open?.path || "" };
}
