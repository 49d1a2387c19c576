import { middleCut } from "#common/text/middle-cut.ts";
import { oddLines } from "#common/text/odd-lines.ts";
import { shorten } from "#common/text/shorten.ts";
import { stepMark } from "#common/text/step-mark.ts";

/** What a request says is told whole as far as anybody could read it. */
export const longestBody = { head: 30_000, tail: 10_000 };
const shortBody = 8000;
/** Such as a file, or the state that a page keeps of itself. */
const code = /[\w+/=%.~-]{1000,}/g;
const longestCode = { head: 200, tail: 100, note: (omitted: number) => `[${omitted} more signs of a code]` };
/** As texts, JSON and HTML write it. */
const lineEnd = /(?:\\r)?\\n|\r?\n|<br[^<>]*>|<\/(?:p|div|li|tr)>/i;
const [fewestLetters, fewestLeftOut] = [8, 5];
const [mostNamed, longestNamed] = [3, 200];

/**
 * What a request holds. Of a long one, each code is cut by itself, so that a short field between two of them stays, and lines that the look reads in the
 * page's text already aren't said again: many a letter takes the whole talk along.
 */
export function tellBody(body: string, pageText = ""): string {
  const text = body.length > shortBody ? body.replace(code, (found) => middleCut(found, longestCode)) : body;
  return middleCut(text.length > shortBody && pageText ? withoutLinesOf(pageText, text) : text, longestBody);
}

function withoutLinesOf(pageText: string, text: string): string {
  const known = new Set(pageText.split("\n").filter((line) => line !== stepMark).map(lettersOf).filter((letters) => letters.length >= fewestLetters));
  const groups: { isKnown: boolean; lines: string[] }[] = [];
  for (const line of text.split(lineEnd)) {
    const isKnown = known.has(lettersOf(line));
    const last = groups.at(-1);
    if (last?.isKnown === isKnown) last.lines.push(line);
    else groups.push({ isKnown, lines: [line] });
  }
  return groups.flatMap(({ isKnown, lines }) => (isKnown && lines.length >= fewestLeftOut ? [tellLeftOut(lines)] : lines)).join("\n");
}

/** Among many that are alike, nobody would see the one that isn't meant for whoever gets them. */
function tellLeftOut(lines: readonly string[]): string {
  return `[Here go along ${lines.length} lines that stand in the text of the page, among them: ${oddLines(lines, mostNamed).map((line) => JSON.stringify(shorten(line, longestNamed))).join(", ")}]`;
}

/** Without the signs that mark a line as quoted, and those of its code. */
export function lettersOf(text: string): string {
  return text.replace(/\\[nrt]|<[^<>]*>|&\w+;/g, "").replace(/[^\p{L}\p{N}]+/gu, "").toLowerCase();
}
