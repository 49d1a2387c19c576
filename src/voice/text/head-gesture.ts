/*
 * Picks a head gesture from the words of a sentence, and falls back on the emotion when no phrase
 * fits or the text isn't taken for English.
 */
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import type { Gesture } from "../voice-types.ts";
import { mayBeEnglish } from "./english.ts";

const tags = /<\/?vyra_speak[^<>]*>|<\/?(?:short pause|giggle|laugh|chuckle|sigh|gasp|smirk|whispering)>/gi;

function opening(...phrases: string[]): RegExp {
  return new RegExp(`^${phrasePattern(...phrases).source}`, "i");
}

/**
 * The first match wins, so order decides. The exceptions after "no" keep "no problem" from shaking
 * the head.
 */
const gestures: readonly (readonly [Gesture, RegExp])[] = [
  ["shake_no", opening(
    "no(?! (?:problem|worries|doubt|wonder|way|matter|need|thanks|longer|more|one)\\b)", "nope", "nah", "absolutely not", "definitely not", "i'm afraid not",
    "i don't think so",
  )],
  ["nod_yes", opening(
    "yes", "yeah", "yep", "yup", "absolutely", "definitely", "sure", "of course", "right away", "got it", "certainly", "agreed", "correct", "you got it",
  )],
  ["shrug", opening("maybe", "perhaps", "i'm not sure", "not sure", "who knows", "either way", "it depends", "shrug", "i don't know")],
  ["wink", phrasePattern("winks?", "cutie", "handsome", "gorgeous")],
  ["sigh", phrasePattern("ugh", "sighs?")],
];

/** How the head goes with what is said. */
export function headGesture(text: string, emotion: string): Gesture {
  // Tags and leading signs must go, since most of the patterns hold at the very start. It also
  // means that a <sigh> tag doesn't count as the word "sigh".
  const words = text.replace(tags, " ").replace(/^[^\p{L}]+/u, "");
  const found = mayBeEnglish(words) ? gestures.find(([, pattern]) => pattern.test(words))?.[0] : undefined;
  return found ?? (emotion.toLowerCase() === "deescalate" ? "sigh" : "none");
}
