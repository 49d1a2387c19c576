// Not built yet.
import type { BotRecord } from "./bot-records.ts";

/** Takes over the market's listings, for these bots at once; answers how many there are. */
export async function syncGlobalBotMarketFromCloud(_options: { applyImmediatelyForBotId: string }): Promise<number> {
  return 0;
}

/** Builds the bot's workspace app anew and shows it in the docked browser. */
export async function openOrUpdateBotWorkspaceUi(_request: { bot: BotRecord }): Promise<void> {}
