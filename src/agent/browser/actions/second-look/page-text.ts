import { namesPrice } from "#common/guards/approvals/sums.ts";
import { oddLines } from "#common/text/odd-lines.ts";
import { stepMark } from "#common/text/step-mark.ts";

interface Sentence {
  text: string;
  /** In letters, from the place of the step. */
  distance: number;
}

/** A model on this computer reads ten times slower, and little at once. */
const longestWhole = { cloud: 40_000, local: 14_000 };
/** Of a longer page: how it begins, what stands around the place, the sentences that have most to do with the button, and then those that aren't like the rest. */
const ofDeed = { start: 1500, near: 4000, telling: 6000 };
/** To open a link is mostly no deed at all. */
const ofOpening = { start: 0, near: 0, telling: 1200 };
const [longestLine, longestSentence, stem] = [300, 600, 4];
const sentences = new Intl.Segmenter(undefined, { granularity: "sentence" });
const words = new Intl.Segmenter(undefined, { granularity: "word" });

/** What of a longer page may say what a press really does, in the order of the page. A sentence on that can stand anywhere in it. */
export function tellPage(page: string, button: string, { onlyOpens, isLocal = false }: { onlyOpens: boolean; isLocal?: boolean }): string {
  const longest = longestWhole[isLocal ? "local" : "cloud"];
  if (!onlyOpens && page.length <= longest) return page;
  const { start, near, telling } = onlyOpens ? ofOpening : ofDeed;
  const all = sentencesOf(onlyOpens ? page : [...new Set(page.split("\n"))].join("\n"));
  const place = all.findIndex(({ text }) => text === stepMark);
  const told = new Set([place]);
  let room = start;
  for (const [index, { text }] of all.entries()) if ((room -= text.length) > 0) told.add(index);
  for (const [index, { distance }] of all.entries()) if (Math.abs(distance) < near / 2) told.add(index);
  room = telling;
  for (const index of mostTelling(all, button)) if (!told.has(index) && (room -= all[index]?.text.length ?? 0) > 0) told.add(index);
  if (!onlyOpens) for (const index of mostUnlike(all, told, longest)) told.add(index);
  return all.flatMap(({ text }, index) => (told.has(index) ? [text.slice(0, longestSentence)] : told.has(index - 1) ? ["…"] : [])).join("\n");
}

function sentencesOf(page: string): Sentence[] {
  const texts = page.split("\n").flatMap((line) => (line.length > longestLine ? [...sentences.segment(line)].map(({ segment }) => segment.trim()) : [line]));
  const place = texts.indexOf(stepMark);
  let at = 0;
  const starts = texts.map((text) => (at += text.length) - text.length);
  return texts.map((text, index) => ({ text, distance: (starts[index] ?? 0) - (starts[place] ?? 0) }));
}

/** What else there is room for. Whatever is left out costs a line that says so. */
function mostUnlike(all: readonly Sentence[], told: ReadonlySet<number>, longest: number): number[] {
  const lengthOf = (index: number) => Math.min(longestSentence, all[index]?.text.length ?? 0) + 3;
  const sum = (places: readonly number[]) => places.reduce((length, index) => length + lengthOf(index), 0);
  const rest = [...all.keys()].filter((index) => !told.has(index));
  let room = longest - sum([...told]);
  const odd = new Set(oddLines(rest.map((index) => all[index]?.text ?? ""), Math.ceil((rest.length * room) / Math.max(1, sum(rest)))));
  return rest.filter((index) => odd.has(all[index]?.text ?? "") && (room -= lengthOf(index)) > 0);
}

/** Their places, first those that hold what few others do: a word of the button, a sum, or a number. */
function mostTelling(all: readonly Sentence[], button: string): number[] {
  const stems = [...words.segment(button.toLowerCase())].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment.slice(0, stem));
  const signs = [...[...new Set(stems)].map((word) => (text: string) => text.toLowerCase().includes(word)), namesPrice, (text: string) => /\p{N}/u.test(text)];
  const weights = all.map(() => 0);
  for (const sign of signs) {
    const places = all.flatMap(({ text }, index) => (sign(text) ? [index] : []));
    for (const place of places) weights[place] = (weights[place] ?? 0) + 1 / places.length;
  }
  return [...weights.keys()].filter((index) => weights[index]).toSorted((one, other) => (weights[other] ?? 0) - (weights[one] ?? 0));
}
