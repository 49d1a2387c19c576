// Not built yet.
import type { BotRecord } from "../manager/bot-records.ts";

/** How a bot speaks. */
export type BotVoiceProfile = NonNullable<BotRecord["voiceProfile"]>;

/** The bot's own voice, with what it leaves open filled in. */
export function getDefaultVoiceProfileForBot(bot: BotRecord): BotVoiceProfile {
  return bot.voiceProfile ?? {};
}
