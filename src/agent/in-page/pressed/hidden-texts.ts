import { allWords } from "../names.ts";
import { perReading } from "../reading.ts";

const [fewestWords, longest] = [5, 200];
const words = new Intl.Segmenter(undefined, { granularity: "word" });

const shownLetters = perReading(() => lettersOf(document.body.innerText));

/**
 * What a part says that the page doesn't show at the moment, such as terms behind a button, or the talk that goes along below an answer. "" for mere names,
 * and for what it shows elsewhere, as many a page has its menus twice.
 */
export function hiddenTextIn(part: Element): string {
  const text = allWords(part).replace(/\s+/g, " ").trim();
  const says = [...words.segment(text.slice(0, longest))].filter(({ isWordLike }) => isWordLike).length >= fewestWords;
  return says && !shownLetters().includes(lettersOf(text)) ? text.slice(0, longest) : "";
}

function lettersOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, "").toLowerCase();
}
