import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { projectHub } from "#projects/hub/project-hub.ts";

/** The project that the agent works in, else the one that is open; both are "" without any. */
export function activeProject(): { name: string; path: string } {
  const { projectInfo } = dockedBrowserAgent.getState();
  const open = projectHub.getActiveProject();
  return { name: projectInfo?.projectName || open?.name || "", path: projectInfo?.projectPath || open?.path || "" };
}
