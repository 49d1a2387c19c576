import { hasSignOfLanguage, mayBeEnglish } from "../text/english.ts";
import type { VoiceEngine, VoiceEngineFields } from "./engine-context.ts";

type Reply = Pick<VoiceEngineFields, "heardOfReply" | "streamingSentenceQueue" | "restOfText">;

/** It knows English only, and leaves other replies to the system's voices where one of them can read these. */
export function canLocalModelRead(engine: Reply & Pick<VoiceEngine, "getAvailableVoices">): boolean {
  return voicesOfOwnersLanguage(engine, engine.getAvailableVoices().filter(({ localService }) => localService)).length === 0;
}

/** A short sentence doesn't tell its language, and a reply keeps one voice. Where nothing tells it, it is the owner's own. */
export function isReplyEnglish({ heardOfReply, streamingSentenceQueue, restOfText }: Reply): boolean {
  const text = [heardOfReply, ...streamingSentenceQueue, ...restOfText].join(" ");
  return hasSignOfLanguage(text) || !text.trim() ? mayBeEnglish(text) : languageOf(navigator.languages[0] ?? "en") === "en";
}

/** Those of the given voices that speak the language of the reply; none where it is English. */
export function voicesOfOwnersLanguage(reply: Reply, voices: readonly SpeechSynthesisVoice[]): SpeechSynthesisVoice[] {
  if (isReplyEnglish(reply)) return [];
  const isOf = (tag: string) => ({ lang }: SpeechSynthesisVoice) => lang.replace("_", "-").toLowerCase() === tag.toLowerCase();
  const tags = navigator.languages.filter((tag) => languageOf(tag) !== "en");
  const found = tags.map((tag) => ({ tag, fitting: voices.filter(({ lang }) => languageOf(lang) === languageOf(tag)) })).find(({ fitting }) => fitting.length > 0);
  // Someone from Brazil is no Portuguese.
  return found ? found.fitting.toSorted((one, other) => Number(isOf(found.tag)(other)) - Number(isOf(found.tag)(one))) : [];
}

function languageOf(tag: string): string {
  return tag.slice(0, 2).toLowerCase();
}
