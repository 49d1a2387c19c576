import { wordsIn } from "#common/text/words-in.ts";

/** They stand in what is said of any plan, and tell no flaw from another. */
const emptyWords = new Set(`
about after also and any are because been before being but can cannot could does each every few for from had has have how into its lack lacks like
may might missing must need needs never none not nothing once only other over plan should some such than that the their them then there these they
this those too until very was were what when where which while who will with without would you your
`.split(/\s+/));

/** Of fewer words in common, chance may be the cause: "No index on the orders" and "No lock on the orders". */
const leastShare = 0.7;

interface SharedWords {
  isSame: boolean;
  /** Of the text that has fewer of them. */
  count: number;
}

/** Goes by the share of the shorter text's telling words that stand in the other as well. */
export function compareWords(one: string, other: string): SharedWords {
  const [first, second] = [tellingWords(one), tellingWords(other)];
  const shared = [...first].filter((word) => second.has(word)).length;
  const count = Math.min(first.size, second.size);
  return { isSame: count > 0 && shared / count >= leastShare, count };
}

export function saysTheSame(one: string, other: string): boolean {
  return one.trim() === other.trim() || compareWords(one, other).isSame;
}

function tellingWords(text: string): Set<string> {
  const words = wordsIn(text).filter((word) => (word.length > 2 || /\d/.test(word)) && !emptyWords.has(word));
  return new Set(words.map((word) => word.replace(/(?<=\p{L}{3})(?:ing|ed|es|e|s)$/u, "")));
}
