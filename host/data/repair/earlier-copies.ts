import { closeSync, fsyncSync, openSync, readdirSync, renameSync, rmSync, statSync, utimesSync, writeSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { databasePageSize } from "./page-file.ts";
import { readWriteAheadLog } from "./write-ahead-log.ts";

const keptMs = 30 * 24 * 60 * 60_000;

/** The copy beside the database, which has a log of its own like any other. */
export function lastGoodCopyOf(path: string): string {
  return `${path}.last-good`;
}

export function earlierNameOf(path: string, madeAt: Date): string {
  return `${path}.earlier-${madeAt.toISOString().replace(/[:.]/g, "-")}`;
}

/** Where the copy would be kept, and from when it is. Null without a copy. */
export function findEarlierCopy(path: string): { name: string; madeAt: Date } | null {
  const times = ["", "-wal"].map((part) => statSync(lastGoodCopyOf(path) + part, { throwIfNoEntry: false })?.mtime);
  const [copiedAt, loggedAt = new Date(0)] = times;
  if (!copiedAt) return null;
  const madeAt = loggedAt > copiedAt ? loggedAt : copiedAt;
  return { name: earlierNameOf(path, madeAt), madeAt };
}

/** Keeps the copy as one file, which the owner can put back. Without its log, it is as it was when that began. False where there is no copy. */
export function keepEarlierCopy(path: string, { withLog }: { withLog: boolean }): boolean {
  const copy = lastGoodCopyOf(path);
  const earlier = findEarlierCopy(path);
  if (!earlier) return false;
  if (withLog) bringLogInto(copy);
  else rmSync(`${copy}-wal`, { force: true });
  // The month begins now, however long the studio wasn't used.
  utimesSync(copy, new Date(), new Date());
  renameSync(copy, earlier.name);
  return true;
}

/** Makes one file of a copy and its log. Broken off, it begins anew. */
export function bringLogInto(copy: string): void {
  const log = `${copy}-wal`;
  const file = openSync(copy, "r+");
  try {
    for (const [number, page] of readWriteAheadLog([log]).pages) writeSync(file, page, 0, page.length, (number - 1) * databasePageSize);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  rmSync(log, { force: true });
}

/** What the owner has deleted may not stay for ever. */
export function forgetEarlierCopies(path: string): void {
  for (const name of readdirSync(dirname(path))) {
    if (!name.startsWith(`${basename(path)}.earlier-`)) continue;
    const file = join(dirname(path), name);
    if (Date.now() - statSync(file).mtimeMs > keptMs) rmSync(file, { recursive: true, force: true });
  }
}
