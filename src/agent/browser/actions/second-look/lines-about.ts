import { shorten } from "#common/text/shorten.ts";

const [mostLines, longestLine, mostAlike, shortestWord] = [8, 250, 12, 3];
const nextSentence = /\n|(?<=[.!?]) +(?=\p{Lu})/u;

/** Of a long text, the lines that hold what is named and few others hold: of a list of 900 prices, the one that this is about. In their order. */
export function linesAbout(text: string, named: string): string[] {
  const lines = text.split(nextSentence).map((line) => line.trim()).filter(Boolean);
  const wanted = new Set([...wordsOf(named)].filter((word) => /\p{N}/u.test(word) || word.length >= shortestWord || !/\p{Script=Latin}/u.test(word)));
  const held = lines.map((line) => [...wordsOf(line)].filter((word) => wanted.has(word)));
  const counts = new Map<string, number>();
  for (const word of held.flat()) counts.set(word, (counts.get(word) ?? 0) + 1);
  const countOf = (word: string) => counts.get(word) ?? 0;
  const weights = held.map((words) => (words.some((word) => countOf(word) <= mostAlike) ? words.reduce((sum, word) => sum + 1 / countOf(word), 0) : 0));
  const best = new Set([...lines.keys()].filter((place) => weights[place]).toSorted((one, other) => (weights[other] ?? 0) - (weights[one] ?? 0)).slice(0, mostLines));
  return [...new Set(lines.filter((_, place) => best.has(place)))].map((line) => shorten(line, longestLine));
}

function wordsOf(text: string): Set<string> {
  return new Set(text.toLowerCase().match(/[\p{L}\p{N}]+/gu));
}
