import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";

/** Shorter ones have room in a sentence. */
const shortestLetter = 60;

/** The longest text that the agent has written and a page now sends, as the owner would read it; "" for none. */
export function letterIn(requests: readonly HeldRequest[], typed: readonly string[]): string {
  const sent = new Set(requests.flatMap(({ url, body }) => wordsIn(decoded(`${url} ${body}`.replace(/\\[nrt]|\+|<[^>]*>/g, " ")))));
  const letters = typed.filter((text) => text.length >= shortestLetter && wordsIn(text).every((word) => sent.has(word)));
  return letters.reduce((longest, text) => (text.length > longest.length ? text : longest), "");
}
