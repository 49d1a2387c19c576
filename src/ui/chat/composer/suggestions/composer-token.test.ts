/*
 * Checks which word at the cursor counts as a call for suggestions, and how a picked one is put in
 * its place. Both tables mark the cursor in the text itself, and the mark is taken out before the
 * tested code sees it.
 */
import { expect, it } from "vitest";
import { composerTokenAt, replaceComposerToken } from "./composer-token.ts";

it.each([
  // "|" is the cursor.
  ["/PL|", "slash /PL pl 0"],
  ["/|", "slash /  0"],
  ["/pl|an", null],
  ["/plan |", null],
  ["see /pl|", null],
  ["|", null],
  ["see @Sr|", "mention @Sr sr 4"],
  ["see\n@|", "mention @  4"],
  ["@src/a-b_c.ts| and", "mention @src/a-b_c.ts src/a-b_c.ts 0"],
  ["@skill:x|", "mention @skill:x skill:x 0"],
  ["see @Menü|", "mention @Menü menü 4"],
  ["me@sr|", null],
  ["@s|r", null],
  ["@sr |", null],
])("%s", (marked, expected) => {
  const token = composerTokenAt(marked.replace("|", ""), marked.indexOf("|"));
  // Without a token the `&&` passes null on.
  expect(token && `${token.kind} ${token.rawToken} ${token.query} ${token.replaceStart}`).toBe(expected);
});

it.each([
  ["see @sr|", "see @src/a.ts |"],
  ["see @sr| now", "see @src/a.ts |now"],
])("%s becomes %s", (before, after) => {
  const text = before.replace("|", "");
  const token = composerTokenAt(text, before.indexOf("|"));
  const { nextText, nextCursor } = token ? replaceComposerToken(text, token, "@src/a.ts") : { nextText: "", nextCursor: 0 };
  expect(`${nextText.slice(0, nextCursor)}|${nextText.slice(nextCursor)}`).toBe(after);
});
