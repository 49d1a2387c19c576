import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";
import type { TriedChange } from "#common/operations/coder-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oddLines } from "#common/text/odd-lines.ts";

const mostLines = 20;
const [fewLines, shortLine, linesAbove] = [5, 30, 3];
const longestLine = 300;
const longestText = 5_000_000;
const beginsAsDatabase = "SQLite format 3\0";

/** What of a file has gone, and what has come: whole lines, or records of a database. Null where it is the same. */
export async function changeOf(path: string, before: string, after: string, sqlite: string | null): Promise<TriedChange | null> {
  const [old, now] = await Promise.all([before, after].map((file) => readFile(file).catch(() => null)));
  if (!old && now) return { path, became: "new", ...(isText(now) && linesOfNew(now.toString())) };
  if (!old || !now) return old ? { path, became: "gone" } : null;
  if (old.equals(now)) return null;
  const isDatabase = [old, now].every((content) => content.toString("latin1", 0, 16) === beginsAsDatabase);
  const texts = isDatabase && sqlite ? await Promise.all([before, after].map((file) => recordsOf(file, sqlite))) : isText(old) && isText(now) ? inOneForm(old.toString(), now.toString()) : [];
  const [was = "", is = ""] = texts;
  if (!was && !is) return { path, became: "other", sizes: [old.length, now.length] };
  const { gone, come } = linesChanged(was.split("\n"), is.split("\n"));
  // Where nearly all lines are other, as after one more column, those are missed whose record is nowhere any more.
  const left = new Set(come.map(({ text }) => recordOf(text)));
  const missed = gone.filter(({ text }) => !left.has(recordOf(text)));
  const told = gone.length > mostLines && missed.length < mostLines ? [...missed, ...gone.filter((line) => !missed.includes(line))].slice(0, mostLines) : gone;
  return {
    path, became: "other", come: shown(come.map(({ text }) => text)), lines: [gone.length, come.length],
    gone: shown(told.map((line) => (gone.length <= fewLines ? inItsPlace(line, was) : line.text))),
  };
}

function linesOfNew(text: string): Pick<TriedChange, "come" | "lines"> {
  const written = text.split("\n").filter((line) => line.trim());
  return { come: shown(written), lines: [0, written.length] };
}

function isText(content: Buffer): boolean {
  return content.length < longestText && !content.includes(0);
}

/** A program that changes one value often lays out the rest anew. */
function inOneForm(old: string, now: string): string[] {
  try {
    for (const text of [old, now]) JSON.parse(text);
  } catch {
    return [old, now];
  }
  // As a number of a program's, a long one would lose its last digits.
  const laidOut = (sign: string) => (sign.startsWith('"') ? sign : /^\s/.test(sign) ? "" : /[}\]]/.test(sign) ? `\n${sign}` : `${sign}\n `);
  return [old, now].map((text) => text.replace(/"(?:[^"\\]|\\.)*"|\s+|[,{}[\]]/g, laidOut));
}

interface Line {
  text: string;
  at: number;
}

/** Wherever a line stands by then, it is still there. */
function linesChanged(old: readonly string[], now: readonly string[]): { gone: Line[]; come: Line[] } {
  const start = old.findIndex((line, at) => line !== now[at]);
  const first = start === -1 ? old.length : start;
  let same = 0;
  while (same < Math.min(old.length, now.length) - first && old.at(-1 - same) === now.at(-1 - same)) same += 1;
  const between = (lines: readonly string[]) => lines.slice(first, lines.length - same).map((text, place) => ({ text, at: first + place }));
  return { gone: beyond(between(old), between(now)), come: beyond(between(now), between(old)) };
}

function beyond(lines: readonly Line[], others: readonly Line[]): Line[] {
  const left = new Map<string, number>();
  for (const { text } of others) left.set(text, (left.get(text) ?? 0) + 1);
  return lines.filter(({ text }) => {
    const count = left.get(text) ?? 0;
    left.set(text, count - 1);
    return count <= 0 && text.trim() !== "";
  });
}

function shown(lines: readonly string[]): string[] {
  return oddLines(lines.filter((line) => line.trim()), mostLines).map((line) => firstCharacters(line, longestLine));
}

/** The first field of a row mostly names it. */
function recordOf(line: string): string {
  return line.trim().split(/[,;|\t]/, 1)[0] ?? "";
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
