// Not built yet.
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import type { BotRecord } from "../manager/bot-records.ts";

/** The bot's own voice, with what it leaves open filled in. */
export function getDefaultVoiceProfileForBot(bot: BotRecord): BotVoiceProfile {
  return bot.voiceProfile ?? {};
}
