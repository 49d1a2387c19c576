import { renameSync, rmSync } from "node:fs";
import sqlite, { type Database } from "node-sqlite3-wasm";
import { schemaSteps } from "./schema.ts";

/** Opens the database; a damaged one is set aside first, which the notice says. */
export function openDatabase(path: string): { database: Database; notice: string | null } {
  // The library's own lock, which a kill leaves behind. The data folder's lock keeps other hosts out.
  rmSync(`${path}.lock`, { recursive: true, force: true });
  try {
    return { database: openSound(path), notice: null };
  } catch (error) {
    if (!isDamage(error)) throw error;
  }
  const setAside = `${path}.damaged-${new Date().toISOString().replace(/[:.]/g, "-")}`;
  for (const part of ["", "-wal", "-journal"]) moveIfThere(path + part, setAside + part);
  return {
    database: openSound(path),
    notice: `The studio's database was damaged and now lies in ${setAside}. `
      + "The studio has begun a new one, without the old chats, projects and passwords.",
  };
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

function openSound(path: string): Database {
  const database = new sqlite.Database(path);
  try {
    // With a rollback journal this build doesn't undo what a killed host left half written. The write-ahead log is
    // sound, and needs the exclusive mode because the build has no shared memory.
    database.exec("PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL");
    let fault = findFault(database);
    if (fault && /recall_index|cold_index/.test(fault)) {
      // The search indexes are made from the texts beside them. Their damage is no reason to set aside all else.
      for (const index of ["recall_index", "cold_index"]) database.exec(`INSERT INTO ${index} (${index}) VALUES ('rebuild')`);
      fault = findFault(database);
    }
    if (fault) throw new Error(`malformed: ${fault}`);
    bringUpToDate(database);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

function findFault(database: Database): string | null {
  const answer = String(database.get("PRAGMA quick_check(1)")?.["quick_check"]);
  return answer === "ok" ? null : answer;
}

function bringUpToDate(database: Database): void {
  const version = Number(database.get("PRAGMA user_version")?.["user_version"]);
  if (version > schemaSteps.length) {
    throw new Error("The studio's data was written by a newer version of the studio. Update the studio, then start it again.");
  }
  for (const [index, step] of schemaSteps.entries()) {
    if (index < version) continue;
    inTransaction(database, () => database.exec(`${step}; PRAGMA user_version = ${index + 1}`));
  }
}

function isDamage(error: unknown): boolean {
  return error instanceof Error && /malformed|not a database/.test(error.message);
}

function moveIfThere(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
}
