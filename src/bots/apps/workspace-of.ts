import { projectOnScreen } from "#projects/chats/project-on-screen.ts";

/** It looks after this computer's connections: its data are the same in every project. */
export const networkBotId = "official-multiwan-qos-bonding-architect";

/** Where a bot keeps what its app shows: in the project on screen, unless another is wanted. A task may be at work for one that its owner doesn't look at. */
export function workspaceOf(botId: string, wanted?: string): string {
  if (botId === networkBotId) return "default";
  return wanted || projectOnScreen()?.id || "default";
}
