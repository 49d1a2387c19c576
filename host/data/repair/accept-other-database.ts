import { copyFileSync, existsSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import { keepNotice } from "../data-notice.ts";
import { DatabaseDamage } from "./database-damage.ts";
import { findEarlierCopy, keepEarlierCopy, lastGoodCopyOf } from "./earlier-copies.ts";
import { readSeal, sealsOf, type FileSeal } from "./file-seal.ts";
import { runNumberOf } from "./first-page.ts";
import { describeWork, holdsWork } from "./owners-tables.ts";
import { PageFile } from "./page-file.ts";
import { StoredPages } from "./stored-pages.ts";
import { markOfLog } from "./write-ahead-log.ts";

/** What a trial has found in a database; null where its library refuses it. */
type Content = { hasWork: boolean; described: string } | null;

/**
 * The owner may have put back a file of his own backups, alone or with its log. Gives back what he should know; null when it
 * is no such file, or holds nothing of his. One that is damaged is his all the same: what is left of it is read later.
 */
export function acceptOtherDatabase(path: string, open: (path: string) => Database): string | null {
  const seal = readSeal(path);
  if (!seal || !isOfOtherRun(path, seal)) return null;
  const log = `${path}-wal`;
  // A killed studio's own log belongs to the file that was there before.
  const mark = markOfLog(log);
  const isLogLeft = mark !== null && mark === markOfLog(`${lastGoodCopyOf(path)}-wal`);
  const together = existsSync(log) && !isLogLeft ? tryOut(path, ["", "-wal"], open) : null;
  const content = together ?? tryOut(path, [""], open);
  if (content?.hasWork === false) return null;
  const earlier = findEarlierCopy(path);
  const notice = [
    `The studio's database isn't the one that it last worked with. The studio goes on with what it found there${content ? `: ${content.described}` : ""}.`,
    earlier && `What it had on ${earlier.madeAt.toLocaleString("en")} is kept for a month as ${earlier.name}: to go back to it, end the studio and put that file in the place of ${path}.`,
  ].filter(Boolean).join(" ");
  keepNotice(dirname(path), notice);
  if (isLogLeft || (content && !together)) rmSync(log, { force: true });
  keepEarlierCopy(path, { withLog: true });
  for (const file of sealsOf(path)) rmSync(file, { force: true });
  return notice;
}

/** Damage to its beginning, where the version stands, leaves the rest as it was. */
function isOfOtherRun(path: string, seal: FileSeal): boolean {
  const [file, copy] = [new PageFile(path), new PageFile(lastGoodCopyOf(path))];
  const pages = new StoredPages(path, seal);
  const [run, lastRun] = [runNumberOf(file.get(1)), runNumberOf(copy.get(1))];
  const isEarlier = run !== null && lastRun !== null && run < lastRun;
  const isOther = run !== null && !file.hasVersion(seal.version) && [...pages.damaged].some((number) => number > 1 || isEarlier);
  for (const each of [file, copy, pages]) each.close();
  return isOther;
}

function tryOut(path: string, parts: readonly string[], open: (path: string) => Database): Content {
  const trial = `${path}.trial`;
  const clear = () => {
    for (const part of ["", "-wal", ".lock"]) rmSync(trial + part, { recursive: true, force: true });
  };
  clear();
  try {
    for (const part of parts) copyFileSync(path + part, trial + part);
    const database = open(trial);
    const content = { hasWork: holdsWork(database), described: describeWork(database) };
    database.close();
    return content;
  } catch (error) {
    if (error instanceof DatabaseDamage) return null;
    throw error;
  } finally {
    clear();
  }
}
