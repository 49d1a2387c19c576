/*
 * Has the voice engine speak a text in the bot's default mood and, unless the caller passes
 * another voice, in the one it now uses.
 */
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { traitsOf } from "#bots/manager/personality-traits.ts";
import { voiceInUse } from "#bots/voices/voice-profile.ts";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";

/** Lets the owner hear the bot, in its usual mood. */
export function auditionBot(bot: BotRecord, text: string, voice: BotVoiceProfile = voiceInUse(bot, loadSettings())): Promise<void> {
  // `voiceEnabled` comes after the spread, so an audition asks for sound even where the stored
  // settings have speech off.
  return botVoiceEngine.auditionBotEmotion(traitsOf(bot).defaultMood || "flirty_pro", text, { ...loadSettings(), voiceEnabled: true }, voice, bot.id);
}
