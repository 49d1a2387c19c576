import type { Database } from "node-sqlite3-wasm";
import { lastGoodCopyOf } from "./earlier-copies.ts";
import { ownersTables, tablesOf } from "./owners-tables.ts";
import { readDamagedTables, type DamagedPages, type DamagedRow } from "./read-damaged-tables.ts";
import { rebuildSearchIndexes } from "./search-indexes.ts";
import { StoredPages } from "./stored-pages.ts";

/** A chat whose own row is lost still has its messages; one that was deleted must not come back from the copy. */
const settleChats = `
  DELETE FROM chats WHERE id IN (SELECT id FROM removed_chats);
  DELETE FROM chat_messages WHERE chat_id IN (SELECT id FROM removed_chats);
  INSERT OR IGNORE INTO chats (id, updated_at, chat)
    SELECT DISTINCT chat_id, 0, json_object('id', chat_id) FROM chat_messages WHERE is_cold = 0;
`;

interface Column {
  name: string;
  type: string;
  isNumber: boolean;
  /** Rows from before the column was added end earlier. */
  canBeMissing: boolean;
}

/**
 * Fills a new database with all rows of a damaged one that can still be read, and with those of the copy beside it for the
 * tables that lack some. Gives back these tables.
 */
export function rebuildDatabase(database: Database, path: string, found: DamagedPages): string[] {
  const roots = database.all("SELECT name, rootpage FROM sqlite_schema WHERE type = 'table' AND rootpage > 0");
  let knownRoots: ReadonlyMap<string, number> = new Map(roots.map(({ name, rootpage }) => [String(name), Number(rootpage)]));
  let incomplete: string[] = [];
  database.exec("BEGIN");
  const copy = new StoredPages(lastGoodCopyOf(path), null);
  for (const pages of [copy, found]) {
    if (pages.count > 0) ({ incomplete, knownRoots } = fillIn(database, pages, knownRoots));
  }
  copy.close();
  if (tablesOf(database).includes("removed_chats")) database.exec(settleChats);
  rebuildSearchIndexes(database);
  database.exec("COMMIT");
  return incomplete;
}

function fillIn(database: Database, pages: DamagedPages, knownRoots: ReadonlyMap<string, number>) {
  const found = readDamagedTables(pages, knownRoots);
  const incomplete: string[] = [];
  for (const table of tablesOf(database)) {
    const columns = columnsOf(database, table);
    const fitting = (rows: readonly DamagedRow[]) => rows.filter((row) => fits(table, columns, row));
    const rows = found.rows.get(table) ?? [];
    const sound = fitting(rows);
    const isWhole = found.rows.has(table) && !found.incomplete.has(table) && sound.length === rows.length;
    if (isWhole) database.exec(`DELETE FROM ${table}`);
    else incomplete.push(table);
    if (!isWhole) insert(database, "IGNORE", table, columns, fitting(found.strays));
    insert(database, "REPLACE", table, columns, sound);
  }
  return { incomplete, knownRoots: found.roots };
}

function insert(database: Database, onConflict: "IGNORE" | "REPLACE", table: string, columns: readonly Column[], rows: readonly DamagedRow[]): void {
  for (const length of new Set(rows.map(({ values }) => values.length))) {
    const present = columns.slice(0, length);
    const names = present.map(({ name }) => name).join(", ");
    const statement = database.prepare(`INSERT OR ${onConflict} INTO ${table} (${names}) VALUES (${present.map(() => "?").join(", ")})`);
    for (const { number, values } of rows) {
      if (values.length === length) statement.run(present.map(({ isNumber }, index) => (isNumber ? number : (values[index] ?? null))));
    }
    statement.finalize();
  }
}

/** Whether this can be a row of the table, and its records can be read. */
function fits(table: string, columns: readonly Column[], { values }: DamagedRow): boolean {
  const records = ownersTables[table]?.records ?? [];
  return values.length <= columns.length && columns.every(({ name, type, isNumber, canBeMissing }, index) => {
    if (index >= values.length) return canBeMissing;
    const value = values[index];
    if (isNumber || value === null) return value === null;
    if (type !== "TEXT") return typeof value === "number";
    // The library ends each text at a zero, so these come from a page that was wiped.
    if (typeof value !== "string" || value.includes("\0")) return false;
    return !records.includes(name) || isJson(value);
  });
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

function columnsOf(database: Database, table: string): Column[] {
  return database.all('SELECT name, type, pk, "notnull" = 0 OR dflt_value IS NOT NULL AS can_be_missing FROM pragma_table_info(?)', [table])
    .map(({ name, type, pk, can_be_missing }) => ({
      name: String(name), type: String(type), isNumber: pk === 1 && type === "INTEGER", canBeMissing: can_be_missing === 1,
    }));
}
