/*
 * Separates the vocal cues in a sentence from its words, and lets the emotion's name ask for a
 * whisper or a grin as well.
 */
import type { ExpressionCues } from "../voice-types.ts";

const cueTag = /<(\/?)(giggle|laugh|chuckle|sigh|gasp|sob|shiver|panting|yawn|groan|moan|aww|ooh|hmm|shh|yelp|ahem|long pause|short pause|smirk|whispering)>/g;
const pauses = ["long pause", "short pause", "whispering"];
const grins = ["giggle", "laugh", "chuckle", "smirk"];

/** Takes the cues out of a sentence that has been cleaned for speech. */
export function extractExpressionCuesAndCleanText(sentence: string, emotion = ""): ExpressionCues {
  // Closing tags count like opening ones, as the slash is skipped.
  const cues = [...sentence.matchAll(cueTag)].map(([, , name = ""]) => name);
  const feeling = emotion.toLowerCase();
  // Each tag becomes a space so that its neighbours don't join: "Well <sigh>, fine" ends as "Well,
  // fine".
  return {
    spokenText: sentence.replace(cueTag, " ").replace(/\s+/g, " ").replace(/ (?=[.,;:!?])/g, "").trim(),
    wantsWhisper: cues.includes("whispering") || feeling.includes("whisper"),
    wantsGrin: cues.some((cue) => grins.includes(cue)) || /happy|playful|amused/.test(feeling),
    wantsSigh: cues.includes("sigh"),
    wantsGasp: cues.includes("gasp"),
    wantsIntakeBreath: cues.includes("short pause") || cues.includes("panting"),
    primaryVocalGesture: cues.find((cue) => !pauses.includes(cue)) ?? null,
  };
}
