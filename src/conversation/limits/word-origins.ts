import { isWebSearch } from "#common/net/web-search.ts";
import { groupedNumbersIn, wordsIn } from "#common/text/words-in.ts";
import { findSession } from "../session/chat-store.ts";
import { originKeyOf } from "./lease-origins.ts";

/** By word: the one site where it was read or typed, "" for several, or `secretOrigin`. */
export type WordOrigins = ReadonlyMap<string, string>;

/** Of what was typed into a field for secrets: it belongs nowhere else. */
export const secretOrigin = "a secret";

const noSite = "no site";
/** A day's reading of many pages. */
const mostWords = 20_000;
const originsByChat = new Map<string, Map<string, string>>();

/** `source` is the address of the page, or `secretOrigin`; whatever else it says is no site. */
export function noteWordOrigins(sessionId: string, source: string, text: string): void {
  if (isWebSearch(source)) return;
  noteWords(originsOf(sessionId), source === secretOrigin ? source : originKeyOf(source) || noSite, text);
}

function noteWords(origins: Map<string, string>, origin: string, text: string): void {
  for (const word of new Set([...wordsIn(text), ...groupedNumbersIn(text)])) {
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
  return originsOf(sessionId);
}

function originsOf(sessionId: string): Map<string, string> {
  const known = originsByChat.get(sessionId);
  if (known) return known;
  const origins = new Map<string, string>();
  originsByChat.set(sessionId, origins);
  // Since a reload of the studio, the replies are all that is left of what was read before.
  const { hasReadOutside = false, messages = [] } = findSession(sessionId) ?? {};
  for (const { role, content } of hasReadOutside ? messages : []) if (role === "assistant") noteWords(origins, noSite, content);
  return origins;
}
