import { tokenizeForSearch } from "#common/search/search-terms.ts";

/** They stand in what is said of any plan, and tell no flaw from another. */
const emptyWords = new Set(tokenizeForSearch(`
  after because before being cannot each every few lack may might missing must need never none nothing once only other plan such until while without
  auf das dem den der des die ein eine einem einen einer es fehlt fur im ist kein keine nach nicht oder ohne und von werden wird zu
  dans de du est et il la le les manque ne pas pour sans sur un une
  con del el en falta hay la las los no para por se sin una y
`));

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
  const shared = [...first].filter((word) => second.has(word) || [...second].some((known) => areFormsOfOne(word, known))).length;
  const count = Math.min(first.size, second.size);
  return { isSame: count > 0 && shared / count >= leastShare, count };
}

/** "Kunde" and "Kunden": the search knows only English endings. */
function areFormsOfOne(one: string, other: string): boolean {
  const [short = "", long = ""] = [one, other].toSorted((a, b) => a.length - b.length);
  return short.length >= 4 && long.length - short.length <= 2 && long.startsWith(short);
}

export function saysTheSame(one: string, other: string): boolean {
  return one.trim() === other.trim() || compareWords(one, other).isSame;
}

function tellingWords(text: string): Set<string> {
  return new Set(tokenizeForSearch(text).filter((word) => !emptyWords.has(word)));
}
