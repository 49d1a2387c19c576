import { copyFile, mkdtemp, rm, stat, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import sqlite, { type Database } from "node-sqlite3-wasm";
import { FileParts } from "../programs/file-parts.ts";

const fileStart = "SQLite format 3\0";
const largestLog = 500_000_000;

/** The tables of somebody else's database, which stays as it is. */
export async function describeDatabase(path: string): Promise<string> {
  const start = await FileParts.read(path, (file) => file.at(0, Math.min(fileStart.length, file.size)));
  if (start.toString("latin1") !== fileStart) throw new Error("This is no SQLite database, or it is encrypted.");
  // The library puts its lock beside the file, and would write to its log: both must lie elsewhere.
  const folder = await mkdtemp(join(tmpdir(), "vesk-"));
  try {
    const link = join(folder, "database");
    await symlink(resolve(path), link).catch(() => copyFile(path, link));
    const log = await stat(`${path}-wal`).catch(() => null);
    if (log?.isFile() && log.size <= largestLog) await copyFile(`${path}-wal`, `${link}-wal`).catch(() => {});
    const database = new sqlite.Database(link, { readOnly: true });
    try {
      return describeTables(database);
    } finally {
      database.close();
    }
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

function describeTables(database: Database): string {
  // Without it, databases that keep a log can't be read alone.
  database.exec("PRAGMA locking_mode = EXCLUSIVE");
  const tables = database.all("SELECT name, type FROM sqlite_schema WHERE type IN ('table', 'view') AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY rowid");
  const lines = tables.map(({ name, type }) => `${String(name)}${type === "view" ? " (view)" : ""}: ${describeColumns(database, String(name))}`);
  return [`SQLite database with ${tables.length} tables: ${tables.map(({ name }) => String(name)).join(", ")}`, ...lines].join("\n");
}

function describeColumns(database: Database, table: string): string {
  try {
    const references = new Map(database.all('SELECT "from", "table", "to" FROM pragma_foreign_key_list(?)', table)
      .map((key) => [key["from"], ` → ${String(key["table"])}${key["to"] ? `.${String(key["to"])}` : ""}`]));
    const columns = database.all("SELECT name, type, pk FROM pragma_table_info(?)", table);
    return columns.map(({ name, type, pk }) => [String(name), type && ` ${String(type)}`, pk && " key", references.get(name ?? "")].filter(Boolean).join("")).join(", ");
  } catch {
    // Some tables need extensions that only their own program has.
    return "can't be read";
  }
}
