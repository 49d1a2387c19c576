/*
 * Builds a sound database in a target file from what the damaged file, its log and the copies of
 * both still hold, and words the notice for the owner. The exact way comes first: the pages are
 * written out one after another and the result is opened. Where pages are lost, the log has only
 * fragments, or the opening finds damage, the rows are read into a new database instead. Both ways
 * share one StoredPages and run inside replaceDatabase, which moves the damaged file away only
 * after they return, so the notice can still look at what lies at the path.
 */
import { closeSync, fsyncSync, openSync, rmSync, statSync, writeFileSync, writeSync } from "node:fs";
import type { Database } from "node-sqlite3-wasm";
import { DatabaseDamage } from "./database-damage.ts";
import { lastGoodCopyOf } from "./earlier-copies.ts";
import { readSeal } from "./file-seal.ts";
import { isEmpty, nameForOwner, tablesOnPages } from "./owners-tables.ts";
import { databasePageSize } from "./page-file.ts";
import { rebuildDatabase } from "./rebuild-database.ts";
import { replaceDatabase } from "./replace-database.ts";
import { StoredPages } from "./stored-pages.ts";

interface Repair {
  path: string;
  target: string;
  pages: StoredPages;
  open(path: string): Database;
}

/** Puts a sound database in the place of a damaged one. Gives back what the owner should know. */
export function repairDatabase(path: string, open: Repair["open"]): string {
  const pages = new StoredPages(path, readSeal(path));
  try {
    return replaceDatabase(path, (target) => {
      const repair = { path, target, pages, open };
      return restorePages(repair) ?? rebuildRows(repair);
    });
  } finally {
    pages.close();
  }
}

/** All as it was. Null where that can't be done. */
function restorePages({ path, target, pages, open }: Repair): string | null {
  // Without a seal no page counts as damaged, so nothing is lost here and only the opening below
  // can tell.
  if (pages.count === 0 || pages.lost.size > 0 || pages.hasFragments) return null;
  const file = openSync(target, "w", 0o600);
  // Page n must begin at (n - 1) * databasePageSize, so a page that can't be had is filled with
  // zeros. Left out, it would let page 3 land where page 2 belongs.
  for (let number = 1; number <= pages.count; number += 1) writeSync(file, pages.get(number) ?? new Uint8Array(databasePageSize));
  fsyncSync(file);
  closeSync(file);
  try {
    const database = open(target);
    const concerned = nameForOwner(tablesOnPages(database, pages.damaged));
    database.close();
    if (pages.isLogLost) return `${headline(path)} What was saved ${copyTimeOf(path) ? `after ${copyTimeOf(path)}` : "last"} may be missing.`;
    return `${headline(path)} ${concerned && isThere(path) ? `A part of ${concerned} came from the copy beside it, and nothing` : "Nothing"} was lost.`;
  } catch (error) {
    // Damage that shows only on opening leads on to rebuildRows. Any other error ends the repair
    // before replaceDatabase has moved the damaged file.
    if (error instanceof DatabaseDamage) return null;
    throw error;
  }
}

/** As much as can be read. */
function rebuildRows({ path, target, pages, open }: Repair): string {
  // restorePages may have left a file here that can't be opened, and the rows need a fresh one.
  for (const part of ["", "-wal"]) rmSync(target + part, { force: true });
  const database = open(target);
  const missed = nameForOwner(rebuildDatabase(database, path, pages));
  const hasNothing = isEmpty(database);
  database.close();
  if (hasNothing) {
    const backup = `The studio begins anew. If you have a backup of ${path}, end the studio and put it back.`;
    if (isThere(path)) return `The studio's database is damaged, and nothing in it can be read any more. ${backup}`;
    // By this name the studio knows that messages may come back, and keeps their attachments.
    writeFileSync(`${path}.damaged-missing`, "");
    return `The studio's database was missing, and so was its copy. ${backup}`;
  }
  const copiedAt = copyTimeOf(path);
  if (missed) return `${headline(path)} Parts of ${missed} may be missing${copiedAt ? `, wrong, or as they were on ${copiedAt}` : " or wrong"}.`;
  return `${headline(path)} ${isThere(path) ? "As far as the studio can tell, nothing was lost" : `All is as it was on ${copiedAt}`}.`;
}

function headline(path: string): string {
  const isCopied = copyTimeOf(path) !== undefined;
  return `The studio's database was ${isThere(path) ? "damaged and has been repaired" : `missing and has been restored ${isCopied ? "from the copy beside it" : "as far as possible"}`}.`;
}

/** An empty file is as good as none. */
function isThere(path: string): boolean {
  return (statSync(path, { throwIfNoEntry: false })?.size ?? 0) > 0;
}

/** The copy follows whenever the log is brought into the file. */
function copyTimeOf(path: string): string | undefined {
  return statSync(lastGoodCopyOf(path), { throwIfNoEntry: false })?.mtime.toLocaleString("en");
}
