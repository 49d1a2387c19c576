import { projectHub } from "#projects/hub/project-hub.ts";

/** It looks after this computer's connections: its data are the same in every project. */
export const networkBotId = "official-multiwan-qos-bonding-architect";

/** Where a bot keeps what its app shows: in the active project, unless another is wanted. */
export function workspaceOf(botId: string, wanted?: string): string {
  if (botId === networkBotId) return "default";
  return wanted || projectHub.getActiveProject()?.id || "default";
}
