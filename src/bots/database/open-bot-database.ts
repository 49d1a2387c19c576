import type { BotWorkspaceDatabase } from "./bot-workspace-database.ts";

/** What bots keep, as soon as it is there. It loads with the first use. */
export async function openBotDatabase(): Promise<BotWorkspaceDatabase> {
  const { botWorkspaceDatabase } = await import("./bot-workspace-database.ts");
  return botWorkspaceDatabase.open();
}
