import { rmSync, statSync } from "node:fs";
import type { Database } from "node-sqlite3-wasm";
import { reasonOf } from "#common/text/reason-of.ts";
import { acceptOtherDatabase } from "./repair/accept-other-database.ts";
import { DatabaseDamage } from "./repair/database-damage.ts";
import { lastGoodCopyOf } from "./repair/earlier-copies.ts";
import { readSeal } from "./repair/file-seal.ts";
import { isDamaged } from "./repair/find-damage.ts";
import { setAsideForeignLog } from "./repair/foreign-log.ts";
import { findUnreadableRecord } from "./repair/owners-tables.ts";
import { PageFile } from "./repair/page-file.ts";
import { repairDatabase } from "./repair/repair-database.ts";
import { finishReplacement } from "./repair/replace-database.ts";
import { rebuildSearchIndexes, searchIndexesOf } from "./repair/search-indexes.ts";
import { schemaFamilies } from "./schema.ts";
import { isNearlyFull, isWritable, StudioDatabase } from "./studio-database.ts";

/** Before the steps had names, the database's own version number said how many of these lists had been applied. */
const countedSteps = [["chats/1", "projects/1", "recall/1", "vault/1"], ["chats/2"]];
/** Keeps out the studios that count. */
const versionWithNames = countedSteps.length + 1;
/** No studio will ever count so far. */
const highestVersion = 10_000;
const noteStep = "INSERT INTO schema_steps (name) VALUES (?)";
const newerData = "The studio's data was written by a newer version of the studio. Update the studio, then start it again.";

/** Opens the database; a damaged one is repaired first, which the notice says. */
export function openDatabase(path: string, families = schemaFamilies): { database: StudioDatabase; notice: string | null } {
  const open = (file: string) => openSound(file, { families });
  if (path === ":memory:") return { database: open(path), notice: null };
  const notices = [finishReplacement(path), setAsideForeignLog(path)];
  if (isDamaged(path)) notices.push(acceptOtherDatabase(path, open) ?? repairDatabase(path, open));
  const opened = (database: StudioDatabase) => ({ database, notice: notices.filter(Boolean).join("\n\n") || null });
  try {
    return opened(openSound(path, { families, isKnownSound: wasChecked(path) }));
  } catch (error) {
    if (!(error instanceof DatabaseDamage)) throw error;
    console.error("[DaraVor Host] the database is damaged; the studio repairs it.", error);
    notices.push(repairDatabase(path, open));
    return opened(open(path));
  }
}

/** Nothing was written since the library has found all of it sound. */
function wasChecked(path: string): boolean {
  return readSeal(path)?.isChecked === true && !statSync(`${path}-wal`, { throwIfNoEntry: false })?.size;
}

export function isSound(database: Database): boolean {
  return findFault(database) === null;
}

/** All of the work is stored, or none of it. */
export function inTransaction<Result>(database: Database, work: () => Result): Result {
  database.exec("BEGIN IMMEDIATE");
  try {
    const result = work();
    database.exec("COMMIT");
    return result;
  } catch (error) {
    if (database.inTransaction) database.exec("ROLLBACK");
    throw error;
  }
}

function openSound(path: string, { families, isKnownSound = false }: { families: typeof schemaFamilies; isKnownSound?: boolean }): StudioDatabase {
  // The library's own lock, which a kill leaves behind. The data folder's lock keeps other hosts out.
  rmSync(`${path}.lock`, { recursive: true, force: true });
  const database = new StudioDatabase(path);
  let isReadable = false;
  try {
    // With a rollback journal this build doesn't undo what a killed host left half written. The write-ahead log is
    // sound, and needs the exclusive mode because the build has no shared memory. When it goes into the file, the safe copy says.
    database.exec("PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA wal_autocheckpoint = 0");
    if (!isKnownSound) checkAll(database);
    if (isHeaderDamaged(database, path)) throw new Error("malformed: version");
    isReadable = true;
    bringUpToDate(database, families);
    return database;
  } catch (error) {
    database.close();
    const isDamage = /malformed|not a database/.test(reasonOf(error)) || (!isReadable && !isFaultOfDisk(error, path));
    throw isDamage ? new DatabaseDamage(reasonOf(error), { cause: error }) : error;
  }
}

function checkAll(database: Database): void {
  let fault = findFault(database);
  // The search indexes are made from the texts beside them. Their damage is no reason to set aside all else.
  if (searchIndexesOf(database).some((index) => fault?.includes(index))) {
    rebuildSearchIndexes(database);
    fault = findFault(database);
  }
  if (fault) throw new Error(`malformed: ${fault}`);
}

function findFault(database: Database): string | null {
  const answer = String(database.get("PRAGMA integrity_check(1)")?.["integrity_check"]);
  return answer === "ok" ? findUnreadableRecord(database) : answer;
}

/** It may call the data newer than this studio, which the copy beside it doesn't. */
function isHeaderDamaged(database: Database, path: string): boolean {
  const copy = new PageFile(lastGoodCopyOf(path));
  const copied = copy.get(1)?.readUInt32BE(60);
  copy.close();
  return Number(database.get("PRAGMA user_version")?.["user_version"]) > versionWithNames && copied === versionWithNames;
}

function bringUpToDate(database: Database, families: typeof schemaFamilies): void {
  const version = Number(database.get("PRAGMA user_version")?.["user_version"]);
  if (version < 0 || version > highestVersion) throw new Error("malformed: version");
  if (version > versionWithNames) throw new Error(newerData);
  if (version < versionWithNames) nameCountedSteps(database, version);
  const applied = readAppliedSteps(database);
  const steps = new Map(families.flatMap((family) => Object.entries(family)));
  const missing = [...steps.keys()].filter((name) => !applied.has(name));
  if ([...applied].some((name) => !steps.has(name))) {
    // A newer studio has all of this one's steps.
    throw new Error(missing.length > 0 ? "malformed: list of steps" : newerData);
  }
  for (const name of missing.toSorted(new Intl.Collator("en", { numeric: true }).compare)) {
    inTransaction(database, () => {
      database.exec(steps.get(name) ?? "");
      database.run(noteStep, [name]);
    });
  }
}

function readAppliedSteps(database: Database): Set<string> {
  try {
    return new Set(database.all("SELECT name FROM schema_steps").map(({ name }) => String(name)));
  } catch (error) {
    throw new Error("malformed: list of steps", { cause: error });
  }
}

function nameCountedSteps(database: Database, count: number): void {
  inTransaction(database, () => {
    database.exec(`CREATE TABLE schema_steps (name TEXT PRIMARY KEY); PRAGMA user_version = ${versionWithNames}`);
    for (const name of countedSteps.slice(0, count).flat()) database.run(noteStep, [name]);
  });
}

/** Whatever else keeps a database from being read is damage. */
function isFaultOfDisk(error: unknown, path: string): boolean {
  const reason = reasonOf(error);
  // A damaged header says that it is for reading only, too, and a disk that is full that it fails.
  return /unable to open|is full|can't write/.test(reason) || (/readonly/.test(reason) && !isWritable(path)) || (/disk I\/O/.test(reason) && isNearlyFull(path));
}
