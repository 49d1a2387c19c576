import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";

const femaleWords = /\b(?:female|woman|girl|she|her|lady|queen|princess|maiden|ogress|she-hulk|goddess|sister|mom|mother|wife|girlfriend)\b/i;
const maleWords = /\b(?:male|man|men|boy|he|his|him|gentleman|guy|king|prince|wizard|father|dad|brother|husband|boyfriend|butler)\b/i;
const monstrousWords = /\b(?:ogre|ogress|orc|troll|goliath|behemoth|monster|hulking|brute|giant)\b/i;

export function isFemaleCharacter(description: string): boolean {
  return femaleWords.test(description);
}

/** Nothing where the description leaves it open. */
export function genderOf(description: string): "Female" | "Male" | undefined {
  if (isFemaleCharacter(description)) return "Female";
  return maleWords.test(description) ? "Male" : undefined;
}

export function isMonstrousCharacter(description: string): boolean {
  return monstrousWords.test(description);
}

export function isMaleVoice(geminiVoiceName = "", kokoroVoiceId = ""): boolean {
  return resolveVoicePersona(geminiVoiceName).gender === "Male" || /^[ab]m_/i.test(kokoroVoiceId);
}
