import { laterPart } from "#platform/later-part.ts";

/** For what the first screen offers to do with a bot. */
export const laterBotManager = laterPart(async () => (await import("#bots/manager/bot-manager.ts")).botManager);
