import { wordsIn } from "#common/text/words-in.ts";

/** Goes by the share of the shorter text's words that stand in the other as well. */
export function saysTheSame(one: string, other: string, leastShare = 0.6): boolean {
  const [first, second] = [tellingWords(one), tellingWords(other)];
  const shared = [...first].filter((word) => second.has(word)).length;
  return shared / Math.max(1, Math.min(first.size, second.size)) >= leastShare;
}

function tellingWords(text: string): Set<string> {
  return new Set(wordsIn(text).filter((word) => word.length > 2 || /\d/.test(word)));
}
