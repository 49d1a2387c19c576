// Not built yet.
import type { BotRecord } from "./bot-records.ts";

/** Brings a workspace of the bots' database into step with the cloud. */
export async function syncWithCloudD1(_workspaceId: string, _isForced: boolean): Promise<void> {}

/** Builds the bot's workspace app anew and shows it in the docked browser. */
export async function openOrUpdateBotWorkspaceUi(_request: { bot: BotRecord }): Promise<void> {}
