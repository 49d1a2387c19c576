import { renameSync, rmSync } from "node:fs";
import sqlite, { type Database } from "node-sqlite3-wasm";
import { schemaFamilies } from "./schema.ts";

/** Before the steps had names, the database's own version number said how many of these lists had been applied. */
const countedSteps = [["chats/1", "projects/1", "recall/1", "vault/1"], ["chats/2"]];
/** Keeps out the studios that count. */
const versionWithNames = countedSteps.length + 1;
const findSearchIndexes = "SELECT name FROM sqlite_schema WHERE sql LIKE 'CREATE VIRTUAL TABLE % USING fts5%'";
const noteStep = "INSERT INTO schema_steps (name) VALUES (?)";
const newerData = "The studio's data was written by a newer version of the studio. Update the studio, then start it again.";

/** Opens the database; a damaged one is set aside first, which the notice says. */
export function openDatabase(path: string, families = schemaFamilies): { database: Database; notice: string | null } {
  // The library's own lock, which a kill leaves behind. The data folder's lock keeps other hosts out.
  rmSync(`${path}.lock`, { recursive: true, force: true });
  try {
    return { database: openSound(path, families), notice: null };
  } catch (error) {
    if (!isDamage(error)) throw error;
  }
  const setAside = `${path}.damaged-${new Date().toISOString().replace(/[:.]/g, "-")}`;
  for (const part of ["", "-wal", "-journal"]) moveIfThere(path + part, setAside + part);
  return {
    database: openSound(path, families),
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

function openSound(path: string, families: typeof schemaFamilies): Database {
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
  const answer = String(database.get("PRAGMA quick_check(1)")?.["quick_check"]);
  return answer === "ok" ? null : answer;
}

function bringUpToDate(database: Database, families: typeof schemaFamilies): void {
  const version = Number(database.get("PRAGMA user_version")?.["user_version"]);
  if (version > versionWithNames) throw new Error(newerData);
  if (version < versionWithNames) nameCountedSteps(database, version);
  const applied = new Set(database.all("SELECT name FROM schema_steps").map(({ name }) => String(name)));
  const steps = new Map(families.flatMap((family) => Object.entries(family)));
  if ([...applied].some((name) => !steps.has(name))) throw new Error(newerData);
  const missing = [...steps.keys()].filter((name) => !applied.has(name));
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

function moveIfThere(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
}
