import { mayBeEnglish } from "../text/english.ts";
import type { VoiceEngine, VoiceEngineFields } from "./engine-context.ts";

type Reply = Pick<VoiceEngineFields, "heardOfReply" | "streamingSentenceQueue" | "restOfText">;

/** It knows English only, and leaves other replies to the system's voices where one of them can read these. */
export function canLocalModelRead(engine: Reply & Pick<VoiceEngine, "getAvailableVoices">): boolean {
  return voicesOfOwnersLanguage(engine, engine.getAvailableVoices().filter(({ localService }) => localService)).length === 0;
}

/** A short sentence doesn't tell its language, and a reply keeps one voice. */
export function isReplyEnglish({ heardOfReply, streamingSentenceQueue, restOfText }: Reply): boolean {
  return mayBeEnglish([heardOfReply, ...streamingSentenceQueue, ...restOfText].join(" "));
}

/** Those of the given voices that speak the language of the reply; none where it is English. */
export function voicesOfOwnersLanguage(reply: Reply, voices: readonly SpeechSynthesisVoice[]): SpeechSynthesisVoice[] {
  if (isReplyEnglish(reply)) return [];
  const languageOf = (tag: string) => tag.slice(0, 2).toLowerCase();
  const languages = navigator.languages.map(languageOf).filter((language) => language !== "en");
  return languages.map((language) => voices.filter(({ lang }) => languageOf(lang) === language)).find(({ length }) => length > 0) ?? [];
}
