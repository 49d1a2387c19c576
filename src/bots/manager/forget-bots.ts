import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { removeQueueOfBot } from "#projects/coder/bridge-plan-state.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";

/** Deleted bots whose files and records are still there, for their owner may take them back. */
export const botsToForget = storedRecord<readonly string[]>({
  key: "daravor_bots_to_forget_v1", schema: entriesOf(z.string()).readonly(), initial: [],
});

export async function forgetBot(botId: string): Promise<void> {
  const purged = await getShellBridge()?.purgeBotLocalFiles?.(botId).catch(() => null);
  // The next start tries again.
  if (purged === null || purged?.ok === false) return;
  (await openBotDatabase()).forgetBot(botId);
  removeQueueOfBot(botId);
  botsToForget.update((ids) => ids.filter((id) => id !== botId));
}

/** The window that deleted them was closed before they went. Those that are there again stay. */
export function forgetLeftBots(isThere: (botId: string) => boolean): void {
  botsToForget.update((ids) => ids.filter((id) => !isThere(id)));
  for (const botId of botsToForget.getState()) void forgetBot(botId);
}
