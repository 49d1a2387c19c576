import { relatedWordGroups } from "./related-word-groups.ts";

const unsearchable = new Set(
  `a about all also am an and any are as at be been but by can could did do does for from get go going got had has have he her
  him his how i if in into is it its just let like make me my no not of on or our out over please say says she should so
  some tell than that the their them then there these they thing things this those to too up us use very was we were what
  when where which who whom whose why will with would yes you your`.split(/\s+/),
);

/** The words of a text that tell what it is about, in lower case and without accents. */
export function searchWords(text: string): string[] {
  const words = text.normalize("NFD").replace(/[\u0300-\u036f'’]/g, "").toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  return words.filter((word) => !unsearchable.has(word));
}

const stems = new Map<string, string>();

/** One form for "charge", "charges", "charged" and "charging". */
function wordStem(word: string): string {
  let stem = stems.get(word);
  if (stem === undefined) stems.set(word, (stem = makeStem(word)));
  return stem;
}

function makeStem(word: string): string {
  if (word.length < 4 || /[^a-z]/.test(word)) return word;
  const stem = word
    .replace(/(?<=..)(?:ies|ied)$/, "y")
    .replace(/(?<=s|x|z|ch|sh)es$|(?<=[^su])s$/, "")
    .replace(/(?<=[aeiouy].*[^aeiou]|[aeiouy][aeiouy])(?:ing|ed)$/, "")
    .replace(/([bdgkmnprt])\1$/, "$1");
  return stem.length > 3 ? stem.replace(/e$/, "") : stem;
}

const relatedByStem = new Map<string, string[]>();
for (const group of relatedWordGroups.trim().split("\n")) {
  const words = group.split(" ");
  for (const stem of new Set(words.map(wordStem))) relatedByStem.set(stem, [...(relatedByStem.get(stem) ?? []), ...words]);
}

/** The word and others that speak of the same thing. */
export function relatedWords(word: string): string[] {
  return [...new Set([word, ...(relatedByStem.get(wordStem(word)) ?? [])])];
}

/** The stems of the words that tell what a text is about. */
export function tokenizeForSearch(text: string): string[] {
  return searchWords(text).map(wordStem);
}

/** How the words that tell what a text is about begin in all their forms: "compan" for "company" and "companies". */
export function wordBeginnings(text: string): string[] {
  return [...new Set(tokenizeForSearch(text).map((stem) => stem.replace(/(?<=.{4})y$/, "")))];
}

/** The token and those that speak of the same thing. */
export function expandSearchTerm(token: string): string[] {
  return [...new Set(relatedWords(token).map(wordStem))];
}
