import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { saveVoiceProfileForAvatarFace, computeAvatarFaceVoiceKey, voiceOfFace } from "./face-voices.ts";
import { saveVoice } from "./saved-voices.ts";
import { inferCharacterVoiceDnaFromDescription } from "./voice-from-description.ts";
import { getDefaultVoiceProfileForBot, hasOwnVoice, noteChosenEngine } from "./voice-profile.ts";

type NewFace = Record<"facePresetId" | "portrait" | "customFacePrompt", string>;

/** The voice that the bot gets with a new face. The old face keeps the one that it has. */
export async function suitingVoice(
  manager: Pick<BotManager, "getVoiceProfileForAvatarFace">, bot: BotRecord, { facePresetId, portrait, customFacePrompt }: NewFace,
): Promise<BotVoiceProfile | undefined> {
  const before = computeAvatarFaceVoiceKey(bot);
  if (hasOwnVoice(bot) && !voiceOfFace(before)) saveVoiceProfileForAvatarFace(before, getDefaultVoiceProfileForBot(bot));
  const isKnown = voiceOfFace(computeAvatarFaceVoiceKey(bot, portrait, facePresetId)) !== undefined;
  const isDescribed = inferCharacterVoiceDnaFromDescription(customFacePrompt).archetypeLabel !== undefined;
  // A bot without a voice of its own goes on speaking as the owner's settings say.
  if (!hasOwnVoice(bot) && !isKnown && !isDescribed) return bot.voiceProfile;
  const voice = await manager.getVoiceProfileForAvatarFace(bot, facePresetId, portrait, customFacePrompt);
  noteChosenEngine(bot.id, voice);
  saveVoice(customFacePrompt, voice);
  // A face changes nothing of the bot's manner: filled in, the usual one would count as chosen.
  return { ...voice, traits: bot.voiceProfile?.traits };
}
