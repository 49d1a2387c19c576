import { closeSync, constants, ftruncateSync, openSync, statfsSync, statSync, writeSync } from "node:fs";
import { dirname } from "node:path";
import { databasePageSize, type PageFile } from "./page-file.ts";

/** The copy must not take the last room from the studio itself. */
const leastRoom = 100_000_000;

/**
 * Brings pages of a database's file into its copy. The system writes them to the disk when it suits it: should a power cut
 * come before, the next start copies them again. False when the copy isn't whole afterwards, as on a full disk.
 */
export function updateCopy(path: string, file: PageFile, numbers: Iterable<number>): boolean {
  try {
    const missing = file.count * databasePageSize - (statSync(path, { throwIfNoEntry: false })?.size ?? 0);
    return (missing <= 0 || hasRoomFor(missing, path)) && copyPages(path, file, numbers);
  } catch (error) {
    console.error("[DaraVor Host] the database could not be copied.", error);
    return false;
  }
}

export function hasRoomFor(bytes: number, path: string): boolean {
  const { bavail, bsize } = statfsSync(dirname(path));
  return bavail * bsize >= leastRoom + bytes;
}

function copyPages(path: string, file: PageFile, numbers: Iterable<number>): true {
  const copy = openSync(path, constants.O_RDWR | constants.O_CREAT, 0o600);
  try {
    for (const number of numbers) {
      const page = file.get(number);
      if (page) writeSync(copy, page, 0, page.length, (number - 1) * databasePageSize);
    }
    ftruncateSync(copy, file.count * databasePageSize);
  } finally {
    closeSync(copy);
  }
  return true;
}
