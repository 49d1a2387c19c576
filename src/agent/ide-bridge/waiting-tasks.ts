import { isAtMilestone } from "#projects/hub/autopilot/milestone-clock.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { waitsForProgram } from "./bridge-messages.ts";
import { followParts } from "./follow-parts.ts";

/** The owner may start his coding program long after it was given a task. `isKnown`: the host has told of the tasks. Gives back what ends the watch. */
export function followWaitingTasks(agent: DockedBrowserAgent, isKnown: () => boolean): () => void {
  const partsNow = () => (isKnown() ? [agent.bridgeMessages, projectHub.getState().projects] as const : null);
  return followParts([agent, projectHub], partsNow, ([messages, projects]) => {
    for (const { id, path, workspaceState: { turnBaton } } of projects) {
      const isWaiting = isAtMilestone(turnBaton) && waitsForProgram(messages, path);
      if (isWaiting !== (turnBaton.isWaiting ?? false)) void projectHub.setTaskWaiting(id, isWaiting);
    }
  });
}
