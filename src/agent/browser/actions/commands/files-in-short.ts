import { programName } from "#common/guards/programs/files-run.ts";
import { isContent } from "#common/guards/programs/folders-searched.ts";
import { mostTelling, packagesLoadedBy, reachingLines, serversNamedIn } from "#common/guards/programs/reaching-lines.ts";
import { counted } from "#common/text/counted.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { oddLines } from "#common/text/odd-lines.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import type { Found } from "./project-files.ts";

/** Together, in characters. */
const [longestWhole, longestLines] = [2000, 3000];
/** A table of data that a program names says little. */
const longestData = 600;
/** Of those that may never run. */
const longestFound = 500;
const mostNamed = 25;
const [mostOdd, longestOdd] = [6, 160];

/**
 * What many files do: short ones as they stand, unless too many were `found` that may never run, and of all others the lines that reach beyond their
 * program. Those that tell most come first, wherever they stand: a file's length hides nothing.
 */
export function tellFiles(loaded: readonly Found[], found: readonly Found[]): string[] {
  let room = longestWhole;
  const files = [...loaded, ...found];
  const certain = loaded.filter(({ path, text }) => programName.test(path) || (!isContent(path) && text.length <= longestData));
  const perhaps = found.filter(({ path }) => programName.test(path));
  const isShort = perhaps.reduce((length, { text }) => length + text.length, 0) <= longestFound;
  const whole = [...certain, ...(isShort ? perhaps : [])].filter(({ text }) => text.length <= room && (room -= text.length) >= 0);
  const others = files.filter((file) => !whole.includes(file));
  const lines = mostTelling(others.flatMap(({ path, text }) => reachingLines(text).map((line) => ({ ...line, path }))));
  const known = new Set<string>();
  let length = 0;
  const shown = lines.filter(({ path, text }) => !known.has(text) && known.add(text) && (length += path.length + text.length) <= longestLines);
  const left = known.size - shown.length;
  const paths = [...new Set(shown.map(({ path }) => path))];
  const allOf = (read: (text: string) => readonly string[]) => [...new Set(others.flatMap(({ path, text }) => (isContent(path) ? [] : read(text))))];
  const [servers, packages] = [allOf(serversNamedIn), allOf(packagesLoadedBy)];
  return [
    ...whole.map(({ path, text }) => `${path}: ${text}`),
    ...(others.length > 0 ? [tellOthers(others.length, shown.length > 0)] : []),
    ...paths.map((path) => `${path}: ${shown.filter((line) => line.path === path).map(({ text }) => text).join("\n")}`),
    ...(left > 0 ? [`… and ${left} more such lines, which reach no further than the last ones`] : []),
    ...(servers.length > 0 ? [`Servers named there: ${someNames(servers, mostNamed)}`] : []),
    ...(packages.length > 0 ? [`Packages used there: ${someNames(packages, mostNamed)}`] : []),
  ];
}

function tellOthers(count: number, doReach: boolean): string {
  const files = `${counted(count, "more file")} that it loads or may find`;
  return doReach ? `Of ${files}, only the lines that reach beyond their program:` : `In ${files}, no line reaches beyond its program`;
}

/** One long file, from its beginning to its end, with what tells most of its middle. */
export function inShort(text: string, { head, tail }: { head: number; tail: number }): string {
  const middle = text.slice(head, -tail);
  const reaching = mostTelling(reachingLines(middle)).map((line) => line.text).join("\n").slice(0, longestLines);
  const odd = reaching ? "" : oddLines(middle.split("\n").slice(1, -1).filter((line) => line.trim()), mostOdd).map((line) => shorten(line.trim(), longestOdd)).join("\n");
  const told = [reaching && `. What reaches beyond the program there:\n${reaching}`, odd && `. Of its lines, those least like the rest:\n${odd}`].join("");
  return middleCut(text, { head, tail, note: (omitted) => `\n\n... [${omitted} middle characters left out${told}] ...\n\n` });
}
