// Not built yet.
import type { BotRecord } from "./bot-records.ts";


/** Builds the bot's workspace app anew and shows it in the docked browser. */
export async function openOrUpdateBotWorkspaceUi(_request: { bot: BotRecord }): Promise<void> {}
