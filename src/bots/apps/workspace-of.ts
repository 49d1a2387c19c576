import { projectHub } from "#projects/hub/project-hub.ts";

/** Its data are the same in every project. */
const sharedByAllProjects = "official-multiwan-qos-bonding-architect";

/** Where a bot keeps what its app shows: in the active project, unless another is wanted. */
export function workspaceOf(botId: string, wanted?: string): string {
  if (botId === sharedByAllProjects) return "default";
  return wanted || projectHub.getActiveProject()?.id || "default";
}
