import type { PillCategory } from "#conversation/session/context-pill.ts";

export const suggestionListId = "composer-suggestions";

/** The word at the cursor that asks for suggestions. */
export interface ComposerToken {
  kind: "slash" | "mention";
  /** As typed, with its "/" or "@". */
  rawToken: string;
  /** Without its first character, in lower case. */
  query: string;
  /** What a picked suggestion replaces. */
  replaceStart: number;
  replaceEnd: number;
}

/** One row of the list above the composer. */
export interface ComposerSuggestion {
  id: string;
  kind: "slash" | "mention";
  /** Of a mention. */
  category?: PillCategory;
  /** What stands for it in the text: "/plan", "@project". */
  token: string;
  title: string;
  subtitle: string;
  badge: string;
  /** The command's name, or what the pill is about. */
  payload: string;
}

export function composerTokenAt(text: string, cursor = text.length): ComposerToken | null {
  const at = Math.min(Math.max(cursor, 0), text.length);
  if (at === text.length && /^\/[\w-]*$/.test(text)) return makeToken("slash", text, 0);
  if (/^\S/.test(text.slice(at))) return null;
  const word = lastWord(text, at);
  return /^@[\p{L}\p{M}\p{N}_./:-]*$/u.test(word) ? makeToken("mention", word, at - word.length) : null;
}

/** The text with the chosen token in place of the typed one, and a space to write on behind it. */
export function replaceComposerToken(
  text: string, { replaceStart, replaceEnd }: ComposerToken, chosen: string,
): { nextText: string; nextCursor: number } {
  const rest = text.slice(replaceEnd);
  const nextText = `${text.slice(0, replaceStart)}${chosen}${/^\s/.test(rest) ? "" : " "}${rest}`;
  return { nextText, nextCursor: replaceStart + chosen.length + 1 };
}

/** Found from its end: a pattern would read a long text anew for every letter. */
function lastWord(text: string, end: number): string {
  let start = end;
  while (start > 0 && /\S/.test(text.charAt(start - 1))) start--;
  return text.slice(start, end);
}

function makeToken(kind: ComposerToken["kind"], rawToken: string, replaceStart: number): ComposerToken {
  return { kind, rawToken, query: rawToken.slice(1).toLowerCase(), replaceStart, replaceEnd: replaceStart + rawToken.length };
}
