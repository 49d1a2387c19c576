/**
 * Rewrites a sentence's punctuation to suit a mood and pairs it with a speed factor. Whispering
 * goes before any mood, an unknown mood leaves the trimmed text at speed 1, and blank text comes
 * back untouched.
 */
export interface EmotionShapedText {
  shapedText: string;
  speedMultiplier: number;
}

/**
 * A single full stop at the end; the last dot of an ellipsis doesn't match, so "Well..." stays as
 * it is.
 */
const fullStop = /(?<!\.)\.$/;
const firstComma = /,\s+/;
/** Where enough follows for a pause to be heard. */
const firstCommaBeforeMore = /,\s+(?=\S+\s+\S)/;

const tender = ["whisper", "loving", "tender", "comforting", "soothing"];
const glad = ["excited", "happy", "triumphant", "awed", "cheerful", "enthusiastic"];
const sad = ["sad", "heartbroken", "melancholy", "sleepy", "drowsy", "tired"];
/**
 * The order matters: the first three are spoken faster, at 1.03, the others slower, at 0.95.
 */
const afraid = ["afraid", "terrified", "nervous", "anxious", "shy", "suspense", "mysterious"];
const stern = ["angry", "furious", "stern", "commanding", "intense"];
const teasing = ["flirty_pro", "playful", "sassy", "mischievous", "teasing"];

/** The local voice takes its melody from the punctuation. */
export function shapeTextPunctuationForEmotion(text: string, emotion: string, isWhisper: boolean): EmotionShapedText {
  const plain = text.trim();
  const feeling = emotion.toLowerCase().trim() || "flirty_pro";
  const shaped = (shapedText: string, speedMultiplier: number): EmotionShapedText => ({ shapedText, speedMultiplier });
  if (!plain) return shaped(text, 1);
  if (isWhisper || tender.includes(feeling)) return shaped(plain.replace(/!+$/, ".").replace(firstCommaBeforeMore, "... "), isWhisper ? 0.92 : 0.94);
  if (glad.includes(feeling)) return shaped(plain.replace(fullStop, "!"), feeling === "excited" || feeling === "triumphant" ? 1.06 : 1.03);
  // Exclamation marks must become full stops first, so that the last step finds one: "No, stop!"
  // ends as "No... stop...".
  if (sad.includes(feeling)) return shaped(plain.replace(/!+/g, ".").replace(firstComma, "... ").replace(fullStop, "..."), 0.9);
  if (afraid.includes(feeling)) return shaped(plain.replace(firstComma, " — "), afraid.indexOf(feeling) < 3 ? 1.03 : 0.95);
  if (stern.includes(feeling)) return shaped(plain.replace(fullStop, "!"), 1.02);
  return shaped(plain, teasing.includes(feeling) ? 0.98 : 1);
}
