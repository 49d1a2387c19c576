import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { asCompared, inLatinDigits } from "./sightings.ts";

const mostWords = 18;
const number = /\d{1,3}(?:[ '’]\d{3})+(?:[.,]\d\d)?(?!\d)|\d+(?:[.,]\d+)*/g;
/** "1,250.00" and "1250", but no day as in "4.5.2026". */
const amount = /^\d{1,3}(?:[.,'’ ]?\d{3})*(?:[.,]\d\d)?$/;
/** Two such words in a row are somebody's name in most languages, whether it was marked or not. */
const fullName = /(?<=\S\s+)\p{Lu}[\p{L}'’-]+ \p{Lu}[\p{L}'’-]+/gu;

/**
 * The sentence in which a second look says what will happen, for the owner to read. "" where it names somebody or a figure that the step's own
 * facts don't hold: then the model has made that up.
 */
export function shownDeed(sentence: string, facts: string): string {
  const marked = [...sentence.matchAll(/\[([^[\]]+)\]/g)].map(([, name = ""]) => name);
  const unmarked = sentence.replace(/\[[^[\]]*\]/g, " ").match(fullName) ?? [];
  // Of "4 May", the facts may hold only the numbers.
  const names = [...marked.filter((name) => !/\d/.test(name)), ...unmarked];
  const plain = escapeOutsideText(sentence.replace(/[[\]]/g, "").replace(/\s+/g, " ").trim());
  const [knownWords, knownNumbers] = [new Set(wordsOf(facts)), new Set(numbersIn(facts))];
  const isKnown = names.flatMap(wordsOf).every((word) => knownWords.has(word)) && numbersIn(plain).every((value) => knownNumbers.has(value));
  return isKnown && plain.split(" ").length <= mostWords ? plain : "";
}

function wordsOf(text: string): string[] {
  return asCompared(text).match(/\p{L}{2,}/gu) ?? [];
}

/** In one form for all spellings, so "€ 41,25" is "41.25". Of a day, each part. */
function numbersIn(text: string): string[] {
  const found = inLatinDigits(text).match(number) ?? [];
  return found.flatMap((written) => (amount.test(written) ? [written] : written.split(/\D/))).map((written) => {
    const [, whole = "", cents = "00"] = /^(.*?)(?:[.,](\d\d))?$/.exec(written) ?? [];
    return `${whole.replace(/\D/g, "").replace(/^0+(?=\d)/, "")}.${cents}`;
  });
}
