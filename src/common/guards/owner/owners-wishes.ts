import { wordsIn } from "../../text/words-in.ts";
import { negatedClausesOf, withoutNegatedClauses } from "../prompt-cues.ts";

/** The words that an owner has used for what he wants, without those for what he doesn't. */
export function wishesIn(chat: string, latest = chat): ReadonlySet<string> {
  const unwanted = new Set(wordsIn(negatedClausesOf(latest)));
  const wanted = new Set(wordsIn(withoutNegatedClauses(latest)));
  return new Set(wordsIn(withoutNegatedClauses(chat)).filter((word) => wanted.has(word) || !unwanted.has(word)));
}

const shortestStem = 4;
const longestEnding = 3;

/** Whether a word is among the wishes, also with another ending: "test" for "tests". */
export function isWished(word: string, wishes: ReadonlySet<string>): boolean {
  if (wishes.has(word)) return true;
  if (word.length < shortestStem) return false;
  return [...wishes].some((wish) => {
    const [short, long] = wish.length < word.length ? [wish, word] : [word, wish];
    return short.length >= shortestStem && long.length - short.length <= longestEnding && long.startsWith(short);
  });
}

/** Whether a name says what the owner speaks of: "src/checkout.js" for "The checkout is broken". */
export function isNamedForWish(name: string, wishes: ReadonlySet<string>): boolean {
  return wordsIn(name).some((word) => word.length > 3 && isWished(word, wishes));
}
