/*
 * Finds the FTS5 indexes by the statement that made each, and fills them anew.
 */
import type { Database } from "node-sqlite3-wasm";

const findSearchIndexes = "SELECT name FROM sqlite_schema WHERE sql LIKE 'CREATE VIRTUAL TABLE % USING fts5%'";

export function searchIndexesOf(database: Database): string[] {
  return database.all(findSearchIndexes).map(({ name }) => String(name));
}

/** They are made from the texts beside them. */
export function rebuildSearchIndexes(database: Database): void {
  // FTS5 takes a value for the column named like the table as a command, so this adds no row.
  for (const index of searchIndexesOf(database)) database.exec(`INSERT INTO ${index} (${index}) VALUES ('rebuild')`);
}
