import { tokenizeForSearch } from "#common/search/search-terms.ts";

/** They stand in what is said of any plan, and tell no flaw from another. */
const emptyWords = new Set(tokenizeForSearch(
  "after because before being cannot each every few lack may might missing must need never none nothing once only other plan such until while without",
));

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
  return new Set(tokenizeForSearch(text).filter((word) => !emptyWords.has(word)));
}
