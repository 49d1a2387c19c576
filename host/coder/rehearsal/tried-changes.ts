import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";
import type { TriedChange } from "#common/operations/coder-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";

const mostLines = 20;
const [fewLines, shortLine, linesAbove] = [5, 30, 3];
const longestLine = 300;
const longestText = 5_000_000;
const beginsAsDatabase = "SQLite format 3\0";

/** What of a file has gone, and what has come: whole lines, or records of a database. Null where it is the same. */
export async function changeOf(path: string, before: string, after: string, sqlite: string | null): Promise<TriedChange | null> {
  const [old, now] = await Promise.all([before, after].map((file) => readFile(file).catch(() => null)));
  if (!old || !now || old.equals(now)) return old === now || (old && now) ? null : { path, became: old ? "gone" : "new" };
  const isDatabase = [old, now].every((content) => content.toString("latin1", 0, 16) === beginsAsDatabase);
  const isText = [old, now].every((content) => content.length < longestText && !content.includes(0));
  const texts = isDatabase && sqlite ? await Promise.all([before, after].map((file) => recordsOf(file, sqlite))) : isText ? [old.toString(), now.toString()] : [];
  const [was = "", is = ""] = texts;
  if (!was && !is) return { path, became: "other", sizes: [old.length, now.length] };
  const [gone, come] = [linesBeyond(was, is), linesBeyond(is, was)];
  const shown = (lines: readonly Line[], withPlace: boolean) => oddest(lines).map((line) => firstCharacters(withPlace ? inItsPlace(line, was) : line.text, longestLine));
  return { path, became: "other", gone: shown(gone, gone.length <= fewLines), come: shown(come, false), lines: [gone.length, come.length] };
}

interface Line {
  text: string;
  at: number;
}

function linesBeyond(text: string, other: string): Line[] {
  const left = new Map<string, number>();
  for (const line of other.split("\n")) left.set(line, (left.get(line) ?? 0) + 1);
  return text.split("\n").map((line, at) => ({ text: line, at })).filter((line) => {
    const count = left.get(line.text) ?? 0;
    left.set(line.text, count - 1);
    return count <= 0 && line.text.trim() !== "";
  });
}

/** Of hundreds of lines that are alike, those that aren't like the rest may be what nobody has thought of. */
function oddest(lines: readonly Line[]): Line[] {
  if (lines.length <= mostLines) return [...lines];
  const shapeOf = ({ text }: Line) => text.replace(/\d+/g, "0").replace(/\p{L}+/gu, "a").replace(/(\S+)(?: \1)+/g, "$1");
  const counts = new Map<string, number>();
  for (const line of lines) counts.set(shapeOf(line), (counts.get(shapeOf(line)) ?? 0) + 1);
  const countOf = (line: Line) => counts.get(shapeOf(line)) ?? 0;
  return lines.toSorted((one, other) => countOf(one) - countOf(other)).slice(0, mostLines).toSorted((one, other) => one.at - other.at);
}

/** "paid: no" doesn't say whose that is. */
function inItsPlace({ text, at }: Line, whole: string): string {
  const above = /^\s/.test(text) && text.length < shortLine ? whole.split("\n").slice(Math.max(0, at - linesAbove), at).map((line) => line.trim()).filter(Boolean) : [];
  return above.length > 0 ? `${text} (below ${above.join(" · ")})` : text;
}

async function recordsOf(file: string, sqlite: string): Promise<string> {
  const run = promisify(execFile)(sqlite, ["-safe", "-readonly", file, ".dump"], { maxBuffer: 4 * longestText });
  return run.then(({ stdout }) => stdout, () => "");
}
