import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { slugOf } from "#common/text/slug-of.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { botVoiceProfileSchema, type BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { inferCharacterVoiceDnaFromDescription } from "./voice-from-description.ts";
import { healFemaleCharacterVoiceIfMale } from "./voice-profile.ts";

const savedVoiceSchema = z.object({
  id: z.string(), title: z.string(), description: z.string(), voiceProfile: botVoiceProfileSchema, createdAt: z.number(),
});
export type SavedCustomVoice = z.infer<typeof savedVoiceSchema>;

const mostSaved = 40;
const longestTitle = 28;
/** Of a face that comes with the studio, or its style. */
const faceId = /^(?:anime|[a-z\d]+(?:_[a-z\d]+)+)$/;

/** Another bot that gets the voice keeps its own character, face and recordings. */
const ownOfBot = { traits: undefined, boundFaceId: undefined, emotionalAudioClips: undefined, referenceAudioUrl: undefined, referenceAudioName: undefined, isGivenToAll: undefined };

const savedVoices = storedList<SavedCustomVoice>({
  key: "daravor_own_voices_v1", schema: savedVoiceSchema, idOf: ({ id }) => id, compare: (one, other) => other.createdAt - one.createdAt,
});
/** Earlier versions kept those of each browser in one record. */
const browsersVoices = storedRecord<SavedCustomVoice[]>({
  key: "daravor_saved_custom_voices_v1", schema: entriesOf(savedVoiceSchema), initial: [],
});

/** The owner's own voices, newest first. Characters that he has described for a face get one, too. */
export function readSavedVoices(faceDescriptions: readonly string[]): readonly SavedCustomVoice[] {
  const stored = knownVoices();
  const healed = stored.filter(({ description }) => characterIn(description)).map((saved) => {
    const voiceProfile = healFemaleCharacterVoiceIfMale(saved.voiceProfile, saved.description);
    return voiceProfile.geminiVoiceName === saved.voiceProfile.geminiVoiceName ? saved : { ...saved, voiceProfile };
  });
  const voices = faceDescriptions.reduce((list, text) => {
    const description = characterIn(text);
    // What the owner has saved himself is never pushed out by these.
    if (!description || list.length >= mostSaved || list.some((saved) => isOf(saved, description))) return list;
    const { archetypeLabel = "Custom Voice", ...voice } = inferCharacterVoiceDnaFromDescription(description);
    const referenceAudioName = `${archetypeLabel} (${voice.geminiVoiceName})`;
    return [newSavedVoice(list, description, { ...voice, referenceAudioName, updatedAt: Date.now() }), ...list];
  }, healed);
  const isChanged = voices.length > healed.length || healed.some((voice, index) => voice !== stored[index]);
  if (isChanged) savedVoices.update(() => voices);
  return voices;
}

/** Null for a description that describes nobody. */
export function saveVoice(text: string, voice: BotVoiceProfile): SavedCustomVoice | null {
  const description = characterIn(text);
  if (!description) return null;
  const saved = newSavedVoice(knownVoices(), description, withoutUndefined({ ...voice, ...ownOfBot, voicePersonaPrompt: description }));
  savedVoices.update((voices) => [saved, ...voices.filter((known) => !isOf(known, description))].slice(0, mostSaved));
  return saved;
}

function knownVoices(): readonly SavedCustomVoice[] {
  const earlier = browsersVoices.getState();
  if (earlier.length > 0) {
    savedVoices.update((voices) => [...voices, ...earlier.filter(({ id }) => !voices.some((known) => known.id === id))]);
    browsersVoices.update(() => []);
  }
  return savedVoices.getState();
}

function newSavedVoice(voices: readonly SavedCustomVoice[], description: string, voiceProfile: BotVoiceProfile): SavedCustomVoice {
  const short = description.length > longestTitle ? `${firstCharacters(description, longestTitle).trimEnd()}…` : description;
  // Several may be made at once, and the newest stands first.
  const createdAt = Math.max(Date.now(), (voices[0]?.createdAt ?? 0) + 1);
  return { id: newIdFor(voices, description), title: short, description, voiceProfile, createdAt };
}

/** "" for a mere id. */
function characterIn(text: string): string {
  const character = text.replace(/\s*—\s*Style:.*$/is, "").trim();
  return faceId.test(character) ? "" : character;
}

/** The same again takes the place of the one before. */
function isOf(saved: Pick<SavedCustomVoice, "description">, description: string): boolean {
  return wordsIn(saved.description).join(" ") === wordsIn(description).join(" ");
}

function newIdFor(voices: readonly SavedCustomVoice[], description: string): string {
  const slug = slugOf(description).slice(0, 36);
  // In another script all would be the same.
  const id = `custom_voice_${/[a-z]/.test(slug) ? slug : checksumOf(description)}`;
  // "A friendly man who speaks slowly and …" begins more than one.
  return voices.some((saved) => saved.id === id && !isOf(saved, description)) ? `${id}_${checksumOf(description)}` : id;
}
