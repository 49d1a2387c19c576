import { copyFileSync, existsSync, renameSync, rmSync, statSync } from "node:fs";
import type { Database } from "node-sqlite3-wasm";
import { readDamagedTables, type DamagedRow } from "./read-damaged-tables.ts";

/** The columns that hold records as JSON, and what the owner calls them. Damage may leave the file sound and a record unreadable. */
const ownersWords: Record<string, { name: string; records?: readonly string[] }> = {
  chats: { name: "chats", records: ["chat"] },
  chat_messages: { name: "chats", records: ["message"] },
  cold_capsules: { name: "chats", records: ["capsule"] },
  projects: { name: "projects", records: ["record"] },
  vault_entries: { name: "passwords", records: ["entry", "other_ids"] },
  settings_secrets: { name: "keys" },
  recall_documents: { name: "notes" },
  page_store: { name: "settings" },
};
const findTables = "SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite_%'";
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
}

export function lastGoodCopyOf(path: string): string {
  return `${path}.last-good`;
}

export function isEmpty(database: Database): boolean {
  const tables = tablesOf(database).filter((table) => table !== "schema_steps");
  return tables.every((table) => !database.get(`SELECT 1 FROM ${table} LIMIT 1`));
}

/** A record that can't be read, though the file is sound. */
export function findUnreadableRecord(database: Database): string | null {
  const present = new Set(tablesOf(database));
  for (const [table, { records = [] }] of Object.entries(ownersWords)) {
    if (!present.has(table)) continue;
    for (const column of records) {
      if (database.get(`SELECT 1 FROM ${table} WHERE NOT json_valid(${column}) LIMIT 1`)) return `unreadable record in ${table}`;
    }
  }
  return null;
}

/**
 * Puts a sound database in the place of a damaged one: all rows that can still be read, and the last good copy for the
 * tables that lack some. The damaged file is kept. Gives back what the owner should know.
 */
export function repairDatabase(path: string, open: (path: string) => Database): string {
  const target = `${path}.repairing`;
  const database = openLastGood(path, target, open);
  const copiedAt = statSync(lastGoodCopyOf(path), { throwIfNoEntry: false })?.mtime;
  const lost = fillIn(database, path);
  database.close();

  const setAside = `${path}.damaged-${new Date().toISOString().replace(/[:.]/g, "-")}`;
  for (const part of ["", "-wal", "-journal"]) if (existsSync(path + part)) renameSync(path + part, setAside + part);
  renameSync(target, path);
  const rest = copiedAt ? `is as it was on ${copiedAt.toLocaleString("en")}, or missing` : "is missing";
  const outcome = lost.length > 0 ? `What could no longer be read of your ${listed(lost)} ${rest}.` : "As far as the studio can tell, nothing was lost.";
  return `The studio's database was damaged and has been repaired. ${outcome} The damaged file is kept as ${setAside}.`;
}

/** A new database where there is no copy, or that is damaged too. */
function openLastGood(path: string, target: string, open: (path: string) => Database): Database {
  const clear = () => ["", "-wal", "-journal"].forEach((part) => rmSync(target + part, { force: true }));
  clear();
  try {
    if (existsSync(lastGoodCopyOf(path))) copyFileSync(lastGoodCopyOf(path), target);
    return open(target);
  } catch {
    clear();
    rmSync(lastGoodCopyOf(path), { force: true });
    return open(target);
  }
}

/** Answers what is incomplete, in the owner's words. */
function fillIn(database: Database, damagedPath: string): string[] {
  const roots = database.all("SELECT name, rootpage FROM sqlite_schema WHERE type = 'table' AND rootpage > 0");
  const found = readDamagedTables(damagedPath, new Map(roots.map(({ name, rootpage }) => [String(name), Number(rootpage)])));
  const incomplete = new Set<string>();
  database.exec("BEGIN");
  // The list of steps is the new database's own.
  const tables = tablesOf(database).filter((table) => table !== "schema_steps");
  for (const table of tables) {
    const columns = columnsOf(database, table);
    const fitting = (rows: readonly DamagedRow[]) => rows.filter((row) => fits(table, columns, row));
    const rows = found.rows.get(table) ?? [];
    const sound = fitting(rows);
    const isWhole = found.rows.has(table) && !found.incomplete.has(table) && sound.length === rows.length;
    if (isWhole) database.exec(`DELETE FROM ${table}`);
    else incomplete.add(table);
    if (!isWhole) insert(database, "IGNORE", table, columns, fitting(found.strays));
    insert(database, "REPLACE", table, columns, sound);
  }
  if (tables.includes("removed_chats")) database.exec(settleChats);
  database.exec("COMMIT");
  return [...new Set([...incomplete].flatMap((table) => ownersWords[table]?.name ?? []))];
}

function insert(database: Database, onConflict: "IGNORE" | "REPLACE", table: string, columns: readonly Column[], rows: readonly DamagedRow[]): void {
  if (rows.length === 0) return;
  const names = columns.map(({ name }) => name).join(", ");
  const statement = database.prepare(`INSERT OR ${onConflict} INTO ${table} (${names}) VALUES (${columns.map(() => "?").join(", ")})`);
  for (const { number, values } of rows) statement.run(columns.map(({ isNumber }, index) => (isNumber ? number : (values[index] ?? null))));
  statement.finalize();
}

/** Whether this can be a row of the table, and its records can be read. */
function fits(table: string, columns: readonly Column[], { values }: DamagedRow): boolean {
  const records = ownersWords[table]?.records ?? [];
  return values.length === columns.length && columns.every(({ name, type, isNumber }, index) => {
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

function tablesOf(database: Database): string[] {
  return database.all(findTables).map(({ name }) => String(name));
}

function columnsOf(database: Database, table: string): Column[] {
  return database.all("SELECT name, type, pk FROM pragma_table_info(?)", [table]).map(({ name, type, pk }) => ({
    name: String(name), type: String(type), isNumber: pk === 1 && type === "INTEGER",
  }));
}

function listed(names: readonly string[]): string {
  return names.length > 1 ? `${names.slice(0, -1).join(", ")} and ${names.at(-1)}` : names.join("");
}
