import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { voiceInUse } from "#bots/voices/voice-profile.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { auditionBot } from "./audition-bot.ts";

export interface VoiceToActivate {
  geminiVoiceName?: string;
  engine?: string;
  kokoroVoiceId?: string;
  persistentGeminiVoiceId?: string;
  label?: string;
}

/** A description with one of these shows best itself how the voice sounds. */
const spokenTags = /<(?:laugh|chuckle|sigh|gasp|short pause|whispering)>/i;

/** Gives the bot the voice, as it is described, and lets the owner hear it. False where it could not. */
export async function activateVoice(
  bot: BotRecord, description: string, { label, ...voice }: VoiceToActivate, tell: (status: string) => void,
): Promise<boolean> {
  botVoiceEngine.stopSpeaking();
  const character = description.trim();
  const before = voiceInUse(bot, loadSettings());
  const name = label ?? voice.geminiVoiceName ?? (character ? "custom" : before.geminiVoiceName ?? "Aoede");
  tell(`Activating "${name}" (Bound to Active Face)...`);
  try {
    const { voiceProfile } = await botManager.createAndInstallVoiceForBot(bot.id, character || undefined, withoutUndefined(voice));
    tell(`Active Voice: ${name}`);
    void auditionBot(bot, spokenTags.test(character) ? character : `Hi! This is my ${name} voice model for ${bot.name}.`, voiceProfile);
    return true;
  } catch {
    tell("Could not update voice model.");
    return false;
  }
}
