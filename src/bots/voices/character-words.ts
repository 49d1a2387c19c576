import { faceCategories } from "#common/bots/face-bundle.ts";
import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";
import { builtInFacePresets } from "../faces/face-presets.ts";

const femaleWords = /\b(?:female|woman|girl|she|her|lady|queen|princess|maiden|ogress|she-hulk|goddess|sister|mom|mother|wife|girlfriend)\b/i;
const monstrousWords = /\b(?:ogre|ogress|orc|troll|goliath|behemoth|monster|hulking|brute|giant)\b/i;

/** A face that comes with the studio is described by its name. */
const namesOfFaces: readonly string[] = [...faceCategories, "anime", ...builtInFacePresets.map(({ id }) => id)];

/** Who is described; "" for nobody. */
export function characterIn(description: string): string {
  const character = description.replace(/\s*—\s*Style:.*$/is, "").trim();
  return namesOfFaces.includes(character) ? "" : character;
}

export function isFemaleCharacter(description: string): boolean {
  return femaleWords.test(description);
}

export function isMonstrousCharacter(description: string): boolean {
  return monstrousWords.test(description);
}

export function isMaleVoice(geminiVoiceName = "", kokoroVoiceId = ""): boolean {
  return resolveVoicePersona(geminiVoiceName).gender === "Male" || /^[ab]m_/i.test(kokoroVoiceId);
}
