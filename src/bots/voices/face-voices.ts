import { isBotAssetUrl } from "#common/net/bot-files.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { botVoiceProfileSchema, type BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { computeFaceUrlHash } from "../faces/portrait-addresses.ts";
import type { BotRecord } from "../manager/bot-records.ts";

/** The voice that each face was last heard with: it comes back with the face. */
const faceVoices = storedRecord<Record<string, BotVoiceProfile>>({
  key: "daravor_face_voice_map_v1", schema: entriesByName(botVoiceProfileSchema), initial: {},
});

/** A portrait of the owner's is known by its picture, any other face by its bot and preset. */
export function computeAvatarFaceVoiceKey(
  { id, facePresetId, customAvatarUrl, customFrames }: BotRecord, portrait = customAvatarUrl ?? customFrames?.neutral ?? "", preset = facePresetId,
): string {
  if (portrait.startsWith("data:image/") || isBotAssetUrl(portrait)) return `face_url_${computeFaceUrlHash(portrait)}`;
  return `face_preset_${id || "default"}_${(preset || "realistic_3d").trim().toLowerCase()}`;
}

export function voiceOfFace(faceKey: string): BotVoiceProfile | undefined {
  return faceVoices.getState()[faceKey];
}

/** Gives back the voice as it belongs to the face. */
export function saveVoiceProfileForAvatarFace(faceKey: string, voice: BotVoiceProfile): BotVoiceProfile {
  const bound = { ...voice, boundFaceId: faceKey, updatedAt: Date.now() };
  faceVoices.update((voices) => ({ ...voices, [faceKey]: bound }));
  return bound;
}
