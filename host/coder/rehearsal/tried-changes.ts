import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";
import type { TriedChange } from "#common/operations/coder-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";

const mostLines = 20;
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
  const shown = (lines: readonly string[]) => lines.slice(0, mostLines).map((line) => firstCharacters(line, longestLine));
  return { path, became: "other", gone: shown(gone), come: shown(come), lines: [gone.length, come.length] };
}

function linesBeyond(text: string, other: string): string[] {
  const left = new Map<string, number>();
  for (const line of other.split("\n")) left.set(line, (left.get(line) ?? 0) + 1);
  return text.split("\n").filter((line) => {
    const count = left.get(line) ?? 0;
    left.set(line, count - 1);
    return count <= 0 && line.trim() !== "";
  });
}

async function recordsOf(file: string, sqlite: string): Promise<string> {
  const run = promisify(execFile)(sqlite, ["-safe", "-readonly", file, ".dump"], { maxBuffer: 4 * longestText });
  return run.then(({ stdout }) => stdout, () => "");
}
