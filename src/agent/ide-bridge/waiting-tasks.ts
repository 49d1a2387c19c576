import { isAtMilestone } from "#projects/hub/autopilot/milestone-clock.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { waitsForProgram } from "./bridge-messages.ts";

/** The owner may start his coding program long after it was given a task. `isKnown`: the host has told of the tasks. Gives back what ends the watch. */
export function followWaitingTasks(agent: DockedBrowserAgent, isKnown: () => boolean): () => void {
  let seen: unknown[] = [];
  const follow = () => {
    const { projects } = projectHub.getState();
    const now = [agent.bridgeMessages, projects];
    if (!isKnown() || now.every((part, index) => part === seen[index])) return;
    seen = now;
    for (const { id, path, workspaceState: { turnBaton } } of projects) {
      const isWaiting = isAtMilestone(turnBaton) && waitsForProgram(agent.bridgeMessages, path);
      if (isWaiting !== (turnBaton.isWaiting ?? false)) void projectHub.setTaskWaiting(id, isWaiting);
    }
  };
  const stops = [agent.subscribe(follow), projectHub.subscribe(follow)];
  follow();
  return () => stops.forEach((stop) => stop());
}
