import { existsSync, readdirSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";

const keptMs = 30 * 24 * 60 * 60_000;

/** The copy beside the database, which has a log of its own like any other. */
export function lastGoodCopyOf(path: string): string {
  return `${path}.last-good`;
}

/** Keeps the copy as it is, under the time at which it was made. Gives back where, null without a copy. */
export function keepEarlierCopy(path: string): string | null {
  const copy = lastGoodCopyOf(path);
  const madeAt = statSync(copy, { throwIfNoEntry: false })?.mtime;
  if (!madeAt) return null;
  const kept = `${path}.earlier-${madeAt.toISOString().replace(/[:.]/g, "-")}`;
  for (const part of ["-wal", ""]) if (existsSync(copy + part)) renameSync(copy + part, kept + part);
  return kept;
}

/** What the owner has deleted may not stay for ever. */
export function forgetEarlierCopies(path: string): void {
  for (const name of readdirSync(dirname(path))) {
    if (!name.startsWith(`${basename(path)}.earlier-`)) continue;
    const file = join(dirname(path), name);
    if (Date.now() - statSync(file).mtimeMs > keptMs) rmSync(file, { recursive: true, force: true });
  }
}
