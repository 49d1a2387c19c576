import { constants, copyFileSync, renameSync, rmSync, statfsSync, statSync } from "node:fs";
import { dirname } from "node:path";
import sqlite, { type Database } from "node-sqlite3-wasm";
import { reasonOf } from "#common/text/reason-of.ts";
import { databasePageSize } from "./read-damaged-tables.ts";
import { findUnreadableRecord, isEmpty, lastGoodCopyOf, repairDatabase } from "./repair-database.ts";
import { schemaFamilies } from "./schema.ts";
import { readWriteAheadLog } from "./write-ahead-log.ts";

/** Before the steps had names, the database's own version number said how many of these lists had been applied. */
const countedSteps = [["chats/1", "projects/1", "recall/1", "vault/1"], ["chats/2"]];
/** Keeps out the studios that count. */
const versionWithNames = countedSteps.length + 1;
/** No studio will ever count so far. */
const highestVersion = 10_000;
const findSearchIndexes = "SELECT name FROM sqlite_schema WHERE sql LIKE 'CREATE VIRTUAL TABLE % USING fts5%'";
const noteStep = "INSERT INTO schema_steps (name) VALUES (?)";
const newerData = "The studio's data was written by a newer version of the studio. Update the studio, then start it again.";

/** The copy must not take the last room from the studio itself. */
const leastRoom = 500_000_000;
const fullBelow = 20_000_000;

/** Opens the database; a damaged one is repaired first, which the notice says. */
export function openDatabase(path: string, families = schemaFamilies): { database: Database; notice: string | null } {
  const open = (file: string) => openSound(file, families);
  try {
    if (readWriteAheadLog(path, databasePageSize).isDamaged) throw new Error("malformed: write-ahead log");
    return { database: open(path), notice: null };
  } catch (error) {
    if (!isDamage(error)) throw error;
    console.error("[DaraVor Host] the database is damaged; the studio repairs it.", error);
  }
  const notice = repairDatabase(path, open);
  return { database: open(path), notice };
}

export function isSound(database: Database): boolean {
  return findFault(database) === null;
}

/** Keeps a copy of a sound database, for the day on which it is damaged. */
export function keepLastGood(database: Database, path: string): void {
  try {
    const { bavail, bsize } = statfsSync(dirname(path));
    if (isEmpty(database) || bavail * bsize < leastRoom + statSync(path).size) return;
    database.exec("PRAGMA wal_checkpoint(TRUNCATE)");
    const copy = lastGoodCopyOf(path);
    copyFileSync(path, `${copy}.new`, constants.COPYFILE_FICLONE);
    renameSync(`${copy}.new`, copy);
  } catch (error) {
    console.error("[DaraVor Host] the database could not be copied.", error);
  }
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
    throw isDiskFull(database, error) ? new Error("The disk is full.", { cause: error }) : error;
  }
}

/** The library reports it as a fault of the disk. */
function isDiskFull(database: Database, error: unknown): boolean {
  const file = String(database.get("PRAGMA database_list")?.["file"] ?? "");
  if (!file || !/disk I\/O|is full/.test(reasonOf(error))) return false;
  const { bavail, bsize } = statfsSync(dirname(file));
  return bavail * bsize < fullBelow;
}

function openSound(path: string, families: typeof schemaFamilies): Database {
  // The library's own lock, which a kill leaves behind. The data folder's lock keeps other hosts out.
  rmSync(`${path}.lock`, { recursive: true, force: true });
  const database = new sqlite.Database(path);
  try {
    // With a rollback journal this build doesn't undo what a killed host left half written. The write-ahead log is
    // sound, and needs the exclusive mode because the build has no shared memory.
    database.exec("PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL");
    let fault = findFault(database);
    const searchIndexes = database.all(findSearchIndexes).map(({ name }) => String(name));
    if (searchIndexes.some((index) => fault?.includes(index))) {
      // The search indexes are made from the texts beside them. Their damage is no reason to set aside all else.
      for (const index of searchIndexes) database.exec(`INSERT INTO ${index} (${index}) VALUES ('rebuild')`);
      fault = findFault(database);
    }
    if (fault) throw new Error(`malformed: ${fault}`);
    bringUpToDate(database, families);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

function findFault(database: Database): string | null {
  const answer = String(database.get("PRAGMA integrity_check(1)")?.["integrity_check"]);
  return answer === "ok" ? findUnreadableRecord(database) : answer;
}

function bringUpToDate(database: Database, families: typeof schemaFamilies): void {
  const version = Number(database.get("PRAGMA user_version")?.["user_version"]);
  if (version < 0 || version > highestVersion) throw new Error("malformed: version");
  if (version > versionWithNames) throw new Error(newerData);
  if (version < versionWithNames) nameCountedSteps(database, version);
  const applied = new Set(database.all("SELECT name FROM schema_steps").map(({ name }) => String(name)));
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

function nameCountedSteps(database: Database, count: number): void {
  inTransaction(database, () => {
    database.exec(`CREATE TABLE schema_steps (name TEXT PRIMARY KEY); PRAGMA user_version = ${versionWithNames}`);
    for (const name of countedSteps.slice(0, count).flat()) database.run(noteStep, [name]);
  });
}

function isDamage(error: unknown): boolean {
  return error instanceof Error && /malformed|not a database/.test(error.message);
}
