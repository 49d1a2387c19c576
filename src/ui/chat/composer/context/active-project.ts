import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";

/**
 * The project that the chat on screen belongs to; both are "" without any. The host has to be told: by itself it takes
 * the one that was opened last, in whichever window.
 */
export function activeProject(): { name: string; path: string } {
  const open = projectOnScreen();
  if (open || projectHub.getState().projects.length > 0) return { name: open?.name ?? "", path: open?.path ?? "" };
  const { projectName: name = "", projectPath: path = "" } = dockedBrowserAgent.getState().projectInfo ?? {};
  return { name, path };
}
