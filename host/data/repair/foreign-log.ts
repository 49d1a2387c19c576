import { existsSync, renameSync, rmSync, utimesSync } from "node:fs";
import { basename, dirname } from "node:path";
import { keepNotice } from "../data-notice.ts";
import { earlierNameOf, lastGoodCopyOf } from "./earlier-copies.ts";
import { readSeal } from "./file-seal.ts";
import { runNumberOf } from "./first-page.ts";
import { PageFile } from "./page-file.ts";
import { firstPagesIn, markOfLog, readWriteAheadLog } from "./write-ahead-log.ts";

/**
 * The owner may have put back one of the two files only. The library would bring any log into any database, and spoil it.
 * Gives back what he should know.
 */
export function setAsideForeignLog(path: string): string | null {
  const log = `${path}-wal`;
  const [mark, copied] = [log, `${lastGoodCopyOf(path)}-wal`].map(markOfLog);
  if (!mark || !existsSync(path) || !isForeign(path, mark !== copied)) return null;
  if (mark === copied) {
    rmSync(log);
    return null;
  }
  const kept = `${earlierNameOf(path, new Date())}-wal`;
  const notice = `Beside the studio's database lay ${basename(log)}, which belongs to another state of it. It is kept for a month as ${kept}.`;
  keepNotice(dirname(path), notice);
  renameSync(log, kept);
  utimesSync(kept, new Date(), new Date());
  return notice;
}

function isForeign(path: string, isOtherThanCopied: boolean): boolean {
  const file = new PageFile(path);
  const inFile = runNumberOf(file.get(1));
  const seal = readSeal(path);
  const isSealed = seal !== null && file.hasVersion(seal.version);
  file.close();
  const inLog = firstPagesIn(`${path}-wal`).map(runNumberOf).filter((number) => number !== null);
  const [first = 0, last = Infinity] = [inLog[0], inLog.at(-1)];
  // A kill may have come while the log was brought into the file.
  if (inFile !== null && (inFile < first - 1 || inFile > last)) return true;
  if (!isSealed || !isOtherThanCopied || seal.loggedBytes === 0) return false;
  return readWriteAheadLog([`${lastGoodCopyOf(path)}-wal`]).soundBytes >= seal.loggedBytes;
}
