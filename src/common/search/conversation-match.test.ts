/*
 * Checks which message a search picks and which piece of it is shown: a phrase as typed wins over
 * scattered words, and a newer message over an older one of the same kind.
 */
import { expect, it } from "vitest";
import { findConversationMatch } from "./conversation-match.ts";

const filler = Array.from({ length: 200 }, (_, index) => String(index % 10)).join("");
/**
 * "Lemon" replaces five digits at 100, so the snippet runs from 100 - 24 = 76 to 105 + 48 = 153,
 * and the text keeps its 200 characters.
 */
const long = `${filler.slice(0, 100)}Lemon${filler.slice(105)}`;

it.each<[string, string[], string | null]>([
  ["lemon", [long], `…${long.slice(76, 153)}…`],
  ["lemon", ["Lemon tea"], "Lemon tea"],
  ["lemon", [`Lemon ${"tea ".repeat(20)}`], "Lemon tea tea tea tea tea tea tea tea tea tea tea tea…"],
  ["green tea", ["We sell Green\n  Tea here"], "We sell Green Tea here"],
  ["tea", ["old tea", "new tea", "coffee"], "new tea"],
  ["costs tea", ["tea that costs", "tea", "The tea, as we said, costs 3"], "The tea, as we said, costs 3"],
  ["that costs", ["tea that costs", "it costs more than that"], "tea that costs"],
  ["harlow", ["| No. | Client |\n|---|:--|\n| 2041 | Harlow |\nThat is all"], "No. · Client 2041 · Harlow That is all"],
  ["session", ["### 🖥️ Remote Session Reply — Laptop\n\nAn afternoon session"], "An afternoon session"],
  ["joe's", ["Joe’s Pizza"], "Joe’s Pizza"],
  ['"green tea", milk', ["Milk or green tea"], "Milk or green tea"],
  ["  ", ["tea"], null],
  ["milk", ["tea", ""], null],
  // Neither cut leaves half an emoji.
  ["tea", [`${"🍋".repeat(20)}.tea${"🍋".repeat(40)}.`], `…${"🍋".repeat(11)}.tea${"🍋".repeat(24)}…`],
])("%j in %j", (query, texts, snippet) => {
  // The tables list the oldest message first, while the search wants the newest first; hence "new
  // tea" is found before "old tea".
  const newestFirst = texts.map((content, index) => ({ id: `m${index}`, content })).reverse();
  expect(findConversationMatch(newestFirst, query)?.line ?? null).toBe(snippet);
});
