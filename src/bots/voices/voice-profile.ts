import { withoutUndefined } from "#common/without-undefined.ts";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { elevenLabsPresetVoices } from "#voice/catalogue/elevenlabs-voices.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { isPlatformBot } from "../manager/platform-studio.ts";
import { traitsOf } from "../manager/personality-traits.ts";
import { isFemaleCharacter, isMaleVoice, isMonstrousCharacter } from "./character-words.ts";

const defaultVoiceStyle = "Warm, flirty, affectionate and ultra-realistic human companion with natural breath and emotion";

const completeVoice = {
  geminiVoiceName: "Aoede", kokoroVoiceId: "af_heart", basePitch: 1, baseRate: 1,
  eqWarmthDb: 1.5, smileFormantBoostDb: 3.4, eqAirDb: 3.2, exaggeration: 0.78, cfgWeight: 0.45,
} satisfies BotVoiceProfile;
export const newVoice = {
  ...completeVoice, engine: "gemini", secondaryKokoroVoiceId: "af_nicole", kokoroBlendWeight: 0.28, voicePersonaPrompt: defaultVoiceStyle,
} satisfies BotVoiceProfile;

/** Traits say how a bot writes: with these alone it still speaks as the owner's settings say. */
export function hasOwnVoice({ voiceProfile = {} }: BotRecord): boolean {
  const { traits: _, ...voice } = voiceProfile;
  return Object.keys(withoutUndefined(voice)).length > 0;
}

/** The bot's own voice, with what it leaves open filled in. */
export function getDefaultVoiceProfileForBot(bot: BotRecord): BotVoiceProfile {
  const traits = traitsOf(bot);
  if (!bot.voiceProfile || !hasOwnVoice(bot)) return { ...newVoice, traits };
  const own = healFemaleCharacterVoiceIfMale(bot.voiceProfile, bot.customFacePrompt);
  return { ...completeVoice, ...withoutUndefined(own), engine: playedEngine(own, bot.id), traits };
}

/** What the bot is heard with at the moment: any change begins there. */
export function voiceInUse(bot: BotRecord, settings: AppSettings): BotVoiceProfile {
  const voice = getDefaultVoiceProfileForBot(bot);
  if (hasOwnVoice(bot)) return voice;
  const { ttsEngine, geminiVoice, kokoroVoice, elevenlabsVoiceId, voicePitch } = settings;
  return {
    ...voice, engine: ttsEngine, geminiVoiceName: geminiVoice || voice.geminiVoiceName, kokoroVoiceId: kokoroVoice || voice.kokoroVoiceId,
    elevenlabsVoiceId: elevenlabsVoiceId || elevenLabsPresetVoices[0]?.id, basePitch: voicePitch,
  };
}

const choiceKey = (botId: string) => `daravor_explicit_voice_menu_choice_${botId}`;

/** A bot that came with an engine of this machine takes the cloud's: only the owner decides for a plainer voice. */
function playedEngine({ engine, elevenlabsVoiceId, boundFaceId, isGivenToAll }: BotVoiceProfile, botId: string): string {
  // They report all day long: that is to cost nothing.
  if (isPlatformBot(botId)) return !engine || engine === "gemini" ? "kokoro" : engine;
  if (engine === "f5tts" || (engine === "elevenlabs" && elevenlabsVoiceId)) return engine;
  // His other browsers have the voice alone. No bot comes with one that belongs to a face, or was given to all.
  const isChosen = boundFaceId !== undefined || isGivenToAll || keyValueStore.read(choiceKey(botId)) === "1";
  return isChosen && isOfThisMachine(engine) ? engine : "gemini";
}

export function noteChosenEngine(botId: string, { engine }: BotVoiceProfile): void {
  if (isOfThisMachine(engine)) keyValueStore.write(choiceKey(botId), "1");
  else keyValueStore.remove(choiceKey(botId));
}

export function isOfThisMachine(engine: string | undefined): engine is "kokoro" | "system" {
  return engine === "kokoro" || engine === "system";
}

/** A woman who was given a man's voice gets a woman's, unless the owner wants it so. */
export function healFemaleCharacterVoiceIfMale(profile: BotVoiceProfile, description = ""): BotVoiceProfile {
  const text = `${description} ${profile.voicePersonaPrompt ?? ""}`;
  if (profile.userForcedGender || !isFemaleCharacter(text) || !isMaleVoice(profile.geminiVoiceName, profile.kokoroVoiceId)) return profile;
  const voice = isMonstrousCharacter(text)
    ? { geminiVoiceName: "Kore", kokoroVoiceId: "af_kore", basePitch: 0.9, baseRate: 0.94, eqWarmthDb: 3.5, smileFormantBoostDb: 1.8 }
    : { geminiVoiceName: "Aoede", kokoroVoiceId: "af_heart", basePitch: 1, baseRate: 1, eqWarmthDb: 1.5, smileFormantBoostDb: 3.4 };
  return { ...profile, ...voice, engine: "gemini", secondaryKokoroVoiceId: "af_bella", eqAirDb: 3 };
}
