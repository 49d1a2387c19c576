import { copyFileSync, existsSync, rmSync } from "node:fs";
import { basename, dirname } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import { keepNotice } from "../data-notice.ts";
import { DatabaseDamage } from "./database-damage.ts";
import { keepEarlierCopy, lastGoodCopyOf } from "./earlier-copies.ts";
import { readSeal, sealsOf, type FileSeal } from "./file-seal.ts";
import { countRecords, isFarEmptier } from "./owners-tables.ts";
import { PageFile } from "./page-file.ts";
import { StoredPages } from "./stored-pages.ts";

/** The owner may have put back a file of his own backups. Gives back what he should know; null when it is no such file. */
export function acceptOtherDatabase(path: string, open: (path: string) => Database): string | null {
  const seal = readSeal(path);
  if (!seal || !isOfOtherRun(path, seal) || !isSound(path, seal.copiedRecords, open)) return null;
  const kept = existsSync(lastGoodCopyOf(path)) ? ` What it had before is kept for a month in ${dirname(path)}, as ${basename(path)}.earlier-…` : "";
  const notice = `The studio's database isn't the one that it last worked with. The studio goes on with what it found there.${kept}`;
  keepNotice(dirname(path), notice);
  keepEarlierCopy(path);
  // They belong to the file that was there before.
  for (const file of [`${path}-wal`, ...sealsOf(path)]) rmSync(file, { force: true });
  return notice;
}

/** Damage to its beginning, where the version stands, leaves the rest as it was. */
function isOfOtherRun(path: string, seal: FileSeal): boolean {
  const file = new PageFile(path);
  const pages = new StoredPages(path, seal);
  const isOther = file.version !== undefined && file.version !== seal.version && [...pages.damaged].some((number) => number > 1);
  file.close();
  pages.close();
  return isOther;
}

function isSound(path: string, recordsBefore: number, open: (path: string) => Database): boolean {
  const trial = `${path}.trial`;
  try {
    copyFileSync(path, trial);
    const database = open(trial);
    const records = countRecords(database);
    database.close();
    return !isFarEmptier(records, recordsBefore);
  } catch (error) {
    if (error instanceof DatabaseDamage) return false;
    throw error;
  } finally {
    for (const part of ["", "-wal", ".lock"]) rmSync(trial + part, { recursive: true, force: true });
  }
}
