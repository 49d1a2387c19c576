/*
 * Turns a description into a complete voice profile. Gender and monstrousness are read first, as
 * they decide which voices come into question; then the catalogues are searched for an accent, an
 * impediment and the persona with the most words in common. What the text leaves open is filled
 * from newVoice and a usual voice for the gender. Callers take a missing label as a sign that
 * nothing was described.
 */
import { withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { accentDialectOptions } from "#voice/catalogue/accents.ts";
import { speechImpedimentOptions } from "#voice/catalogue/speech-impediments.ts";
import { geminiVoicePersonaTable, resolveVoicePersona, type VoicePersona } from "#voice/catalogue/voice-personas.ts";
import { genderOf, isMonstrousCharacter } from "./character-words.ts";
import { newVoice } from "./voice-profile.ts";

/**
 * A voice that suits a character: the one whose own description shares most with his, with the accent of those whom he is counted among. Without
 * an `archetypeLabel`, no voice is described.
 */
export function inferCharacterVoiceDnaFromDescription(description: string, usualGender = "Female"): BotVoiceProfile & { archetypeLabel: string | undefined } {
  // What the description denies must not choose a voice. The prompt below still keeps the full
  // text.
  const wanted = withoutNegatedClauses(description);
  const gender = genderOf(wanted) ?? usualGender;
  const isMonstrous = isMonstrousCharacter(wanted);
  // An option without speakers never matches. Where several do, the first in the catalogue wins.
  const isSpeaker = ({ speakers = [] }: { speakers?: readonly string[] }) => speakers.some((name) => saysWord(wanted, name));
  const accent = accentDialectOptions.find(isSpeaker);
  const impediment = speechImpedimentOptions.find(isSpeaker);
  // A monster skips the table and gets one of the two fixed voices below.
  const persona = isMonstrous ? undefined : personaLike(wanted, gender);
  const usual = isMonstrous ? { Female: "Kore", Male: "Algenib" } : { Female: "Aoede", Male: "Orus" };
  const { geminiVoiceName, kokoroVoiceId, basePitch, baseRate } = persona ?? resolveVoicePersona(usual[gender === "Male" ? "Male" : "Female"]);
  // The order counts: a male monster's pitch of 0.85 must come after the persona's own to replace
  // it.
  return {
    ...newVoice,
    geminiVoiceName, kokoroVoiceId, basePitch, baseRate,
    ...(isMonstrous && { basePitch: gender === "Male" ? 0.85 : 0.9, baseRate: 0.94, eqWarmthDb: 3.5, smileFormantBoostDb: 1.8 }),
    // Else it would keep the manner of the voice that it had before.
    accent: accent?.id ?? (isMonstrous ? "ogre_brute" : "american_standard"),
    speechImpediments: impediment ? [impediment.id] : [],
    voicePersonaPrompt: description,
    archetypeLabel: (accent ?? impediment)?.label ?? (isMonstrous ? "Ogre" : persona?.stylePrompt),
  };
}

function personaLike(description: string, gender: string): Readonly<VoicePersona> | undefined {
  const wanted = new Set(wordsIn(description));
  // Every voice is one.
  const isTelling = (word: string) => wanted.has(word) && word !== "voice" && word !== gender.toLowerCase();
  // The sort is stable, so of two personas that share equally many words the earlier in the table
  // wins.
  const [best] = geminiVoicePersonaTable
    .filter((persona) => persona.gender === gender)
    .map((persona) => ({ persona, shared: wordsIn(persona.stylePrompt).filter(isTelling).length }))
    .toSorted((one, other) => other.shared - one.shared);
  // Without a shared word the first would be a chance pick, and its style would pass for a label.
  return best && best.shared > 0 ? best.persona : undefined;
}
