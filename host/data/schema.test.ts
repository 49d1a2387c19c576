/*
 * Checks how openDatabase brings a data folder up to the current tables. A database filled by an
 * older, counted schema must end up like a new one with its data intact, and made-up families show
 * the order of steps and what a failure leaves. Tests on disk share the path in `file`, which
 * points into a new temporary folder each time.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sqlite, { type Database } from "node-sqlite3-wasm";
import { beforeEach, expect, test } from "vitest";
import { chatArchiveFamily } from "./chat-archive.ts";
import { openDatabase } from "./database.ts";
import { recallFamily } from "./recall-store.ts";
import { schemaFamilies } from "./schema.ts";

const countedSchema = readFileSync(join(import.meta.dirname, "counted-schema.sql"), "utf8");

let file: string;

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-schema-"));
  file = join(folder, "studio.db");
  // Vitest runs a function returned from beforeEach as the cleanup after that test.
  return () => rmSync(folder, { recursive: true });
});

// The first case is the SQL up to the marker comment, so that comment must stay in
// counted-schema.sql word for word.
test.each([
  ["its first step", countedSchema.slice(0, countedSchema.indexOf("-- The second step."))],
  ["both of its steps", countedSchema],
])("data of a studio that counted %s is kept, in the tables of a new studio", async (_, schema) => {
  const before = new sqlite.Database(file);
  before.exec(schema);
  before.close();
  // The second round opens the file that the first has already brought up to date, where nothing
  // may be lost or doubled.
  for (let start = 1; start <= 2; start += 1) {
    const { database, notice } = openDatabase(file);
    expect(notice).toBeNull();
    expect(schemaOf(database)).toEqual(schemaOf(openDatabase(":memory:").database));
    expect(await chatArchiveFamily(database)().chatArchiveLoadSessions()).toEqual([
      { id: "chat_1", createdAt: 1, updatedAt: 7, messages: [{ id: "m1", content: "Hello" }, { id: "m2", content: "Good day" }] },
    ]);
    expect((await recallFamily(database)()["recall:fts5-search"]({ query: "green", scopeFilter: "notes" })).hits).toHaveLength(1);
    for (const table of ["vault_entries", "settings_secrets", "projects"]) {
      expect(database.all(`SELECT * FROM ${table}`), table).toHaveLength(1);
    }
    database.close();
  }
});

test("no family needs another's tables, and no two steps have one name", () => {
  // Opened alone, a family fails here if one of its steps needs a table that another family makes.
  for (const family of schemaFamilies) openDatabase(":memory:", [family]).database.close();
  const names = schemaFamilies.flatMap((family) => Object.keys(family));
  expect(names).toEqual([...new Set(names)]);
});

test("steps run once, by number; one that fails leaves nothing behind and is tried again at the next start", () => {
  // The keys stand in the wrong order on purpose. Sorted as text, "plans/10" would run before
  // "plans/2"; the rows below must read two, then ten.
  const plans = { "plans/10": "INSERT INTO plans VALUES ('ten')", "plans/2": "INSERT INTO plans VALUES ('two')", "plans/1": "CREATE TABLE plans (name)" };
  // The lone CREATE at the end breaks tasks/1 after its table was made. Had that table stayed, the
  // next opening would fail on creating it again.
  expect(() => openDatabase(file, [plans, { "bots/1": "CREATE TABLE bots (name)", "tasks/1": "CREATE TABLE tasks (name); CREATE" }])).toThrow();
  const { database } = openDatabase(file, [{ "tasks/1": "CREATE TABLE tasks (name)", "bots/1": "CREATE TABLE bots (name)" }, plans]);
  expect(database.all("SELECT name FROM plans")).toEqual([{ name: "two" }, { name: "ten" }]);
  database.close();
  // The file has already run tasks/1 and bots/1, which this list doesn't know.
  expect(() => openDatabase(file, [plans])).toThrow("newer version");
});

/**
 * SQLite keeps each CREATE text as it was typed, so line breaks and indents are evened out;
 * sorting makes the order of creation irrelevant.
 */
function schemaOf(database: Database) {
  const entries = database.all("SELECT type, name, sql FROM sqlite_schema ORDER BY type, name");
  return entries.map((entry) => ({ ...entry, sql: String(entry["sql"]).replace(/\s+/g, " ") }));
}

test("no family's steps are forgotten", () => {
  // Each export of a steps file counts as a family, so such a file can't export anything else.
  const files = import.meta.glob<Record<string, object>>("../**/*-steps.ts", { eager: true });
  expect(new Set(Object.values(files).flatMap((file) => Object.values(file)))).toEqual(new Set(schemaFamilies));
});
