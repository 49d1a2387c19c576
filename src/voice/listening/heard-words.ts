import { oneLine } from "#common/text/one-line.ts";
import { findBotCall, greeting } from "./bot-calls.ts";

export interface HallucinationCheck {
  isHallucination: boolean;
  reason?: "empty_transcript" | "known_whisper_caption_hallucination" | "whisper_hallucination_pattern" | "whisper_single_word_loop";
}

/** Recognisers have learned from films with subtitles, and hear in silence what stands at their end. */
const captions = new Set([
  "you", "the", "so", "uh", "um", "bye", "bye.", "bye bye.", "bye-bye.", "you.", "thank you.", "thank you", "thank you very much.", "thank you so much.", "the end.",
  "thank you for watching.", "thank you for watching!", "thanks for watching.", "thanks for watching!", "see you next time.", "see you in the next video.",
  "please subscribe.", "like and subscribe.", "vielen dank.", "vielen dank fürs zuschauen.", "vielen dank für ihre aufmerksamkeit.", "bis zum nächsten mal.",
  "merci d'avoir regardé cette vidéo.", "merci d'avoir regardé cette vidéo !", "¡gracias por ver el video!", "gracias por ver el video.", "grazie per la visione.",
  "obrigado por assistir.", "продолжение следует...", "спасибо за просмотр!", "ご視聴ありがとうございました", "ご視聴ありがとうございました。",
  "시청해주셔서 감사합니다.", "谢谢观看", "謝謝觀看",
]);
const captionPatterns = [
  // Nothing but signs, or what a subtitle tells of a sound: "[Music]", "(wind blowing)", "♪ la la ♪"
  /^[^\p{L}\p{N}]*$/u,
  /^(?:[[(*][^\])*]*[\])*][\s.]*)+$/,
  /^♪.*♪?$/u,
  // At the beginning alone: "Have it transcribed by Friday" is an order, and so is "Write her: thanks for watching the kids".
  /^(?:subtitles?|captions|captioned|transcribed|transcription) (?:by|provided by) (?:.*\.(?:org|com|ai)\b|[^.]{0,40}\.?$)/i,
  /^(?:untertitel(?:ung)?\b.{0,40}\b(?:zdf|swr|ard|br|funk|amara\.org|20\d\d)\b|sous-titrage\b|субтитры\b|字幕)/iu,
  /^(?:(?:so|and|well|please|guys|don't forget to)[\s,]+)*(?:like (?:this video )?and subscribe|subscribe to (?:my|our|the) channel|thank(?:s| you) for watching(?: (?:this|the|my|our) video)?(?=[\s,.!]*$|[,.!]| and\b))\b.{0,60}$/i,
];
/** Who says these again and again means them. */
const insistence = /^(?:stopp?|no|wait|halt|cancel|help|yes|go|nein|non|nei|nee|warte|para|alto|basta|arrête)$/i;

export function detectWhisperHallucination(transcript: string): HallucinationCheck {
  const words = oneLine(transcript).toLowerCase();
  if (!words) return { isHallucination: true, reason: "empty_transcript" };
  // In a long silence, one follows the other: "Thank you. Thank you. Bye."
  const isCaption = captions.has(words) || words.split(/(?<=[.!?])\s+/).every((sentence) => captions.has(sentence));
  if (isCaption) return { isHallucination: true, reason: "known_whisper_caption_hallucination" };
  if (captionPatterns.some((pattern) => pattern.test(words))) return { isHallucination: true, reason: "whisper_hallucination_pattern" };
  const [first = "", ...others] = words.match(/[\p{L}\p{N}'’]+/gu) ?? [];
  const isLoop = others.length >= 3 && others.every((word) => word === first) && !insistence.test(first);
  return isLoop ? { isHallucination: true, reason: "whisper_single_word_loop" } : { isHallucination: false };
}

/** The studio's names; behind a greeting also what recognisers make of them. */
const wakePhrase = new RegExp(
  `(?<!\\p{L})(?:(?:vyra|oriwen|daravor|quendrel)|${greeting}(?:[vfw][iy]e?rah?|veera|vera|v[ae]ira|dara ?vor|(?:au|o['’]?)r(?:[aeiouy]+[ -]?)?[vw]h?[aeiy]n))(?: ?bot)?(?!\\p{L})`,
  "iu",
);

/** Also the name of a bot, behind a greeting. */
export function isWakePhrase(text: string): boolean {
  return wakePhrase.test(text) || findBotCall(text) !== undefined;
}

/** The bot that is called by its name; none where the studio itself is, whichever bot the owner talks to. */
export function botCalledIn(text: string): string | undefined {
  return wakePhrase.test(text) ? undefined : findBotCall(text)?.id;
}

/** What is said to the studio beside its name, as long as that is something. */
export function withoutWakePhrase(text: string): string {
  const said = text.trim();
  const call = wakePhrase.test(said) ? wakePhrase : findBotCall(said)?.pattern;
  if (!call) return said;
  const isFirst = new RegExp(`^(?:${greeting})?${call.source}[\\s,.!?]*`, "iu");
  const isLast = new RegExp(`[,.!?]\\s*${call.source}[\\s.!?]*$`, "iu");
  return said.replace(isFirst, "").replace(isLast, "") || said;
}
