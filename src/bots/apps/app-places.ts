import type { BotRecordsStore } from "../database/bot-records-store.ts";

/** Every workspace in which the bot keeps something, the one that changed last first. */
export function placesOf({ store }: Pick<BotRecordsStore, "store">, botId: string): string[] {
  const entries = [...Object.values(store.uiStates), ...Object.values(store.collections).filter(({ deleted }) => !deleted)];
  const own = entries.filter((entry) => entry.botId === botId).sort((one, other) => other.updatedAt - one.updatedAt);
  return [...new Set(own.map(({ workspaceId }) => workspaceId))];
}
