import { isWebSearch } from "#common/net/web-search.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "./lease-origins.ts";

/** By word: the one site where it was read or typed, "" for several, or `secretOrigin`. */
export type WordOrigins = ReadonlyMap<string, string>;

/** Of what was typed into a field for secrets: it belongs nowhere else. */
export const secretOrigin = "a secret";

/** A day's reading of many pages. */
const mostWords = 20_000;
const originsByChat = new Map<string, Map<string, string>>();

/** `source` is the address of the page, or `secretOrigin`; whatever else it says is no site. */
export function noteWordOrigins(sessionId: string, source: string, text: string): void {
  if (isWebSearch(source)) return;
  const origins = originsByChat.get(sessionId) ?? new Map<string, string>();
  originsByChat.set(sessionId, origins);
  const origin = source === secretOrigin ? source : originKeyOf(source) || "no site";
  for (const word of new Set(wordsIn(text))) {
    const before = origins.get(word);
    // Also the single digits of a code.
    if (word.length < 3 || before === secretOrigin) continue;
    origins.delete(word);
    origins.set(word, before === undefined || before === origin || origin === secretOrigin ? origin : "");
  }
  for (const [oldest, where] of origins) {
    if (origins.size <= mostWords) break;
    if (where !== secretOrigin) origins.delete(oldest);
  }
}

export function getWordOrigins(sessionId: string): WordOrigins {
  return originsByChat.get(sessionId) ?? new Map();
}
