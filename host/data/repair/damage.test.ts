/*
 * Damages copies of a data folder in known ways and checks that the next opening restores the
 * stored rows and gives the fitting notice. Three template folders are built once: after a first
 * run, in the middle of a second, and after that one has ended. A test typically copies a template
 * into a fresh folder, applies a Damage and calls open, which repairs as a side effect. What it
 * reads is compared with the rows noted during the second run.
 */
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { openDatabase } from "../database.ts";
import { openDataFolder } from "../data-folder.ts";
import { dataNoticeFamily } from "../data-notice.ts";
import { ownersTables, tablesOf } from "./owners-tables.ts";

type Rows = Record<string, unknown[]>;
type Damage = (folder: string) => void;

const database = "studio.db";
const log = `${database}-wal`;
const copy = `${database}.last-good`;

let templates: string;
let folder: string;
let stored: Rows;

/** A row for each table, whose texts begin with "table number:". */
function fill(data: Database, number: number): void {
  data.exec("BEGIN");
  for (const table of tablesOf(data)) {
    const columns = data.all("SELECT name, type, pk FROM pragma_table_info(?)", [table]).filter(({ type, pk }) => pk !== 1 || type !== "INTEGER");
    const values = columns.map(({ name, type }) => {
      if (type !== "TEXT") return number;
      const text = `${table} ${number}: ${String(name).repeat(20)}`;
      // Columns listed as records need valid JSON, since findUnreadableRecord takes anything else
      // for unreadable. The marker still stands inside as plain text, as in {"text":"chats 7:
      // chatchat..."}, where change can find it.
      return ownersTables[table]?.records?.includes(String(name)) ? JSON.stringify({ text }) : text;
    });
    data.run(`INSERT INTO ${table} (${columns.map(({ name }) => name).join(", ")}) VALUES (${columns.map(() => "?").join(", ")})`, values as string[]);
  }
  data.exec("COMMIT");
}

function readAll(data: Database): Rows {
  // Without ORDER BY, SQLite promises no order, so the rows are sorted to compare equal however a
  // repair has laid them down.
  return Object.fromEntries(tablesOf(data).map((table) => [table, data.all(`SELECT * FROM ${table}`).map((row) => JSON.stringify(row)).sort()]));
}

function open(): { rows: Rows; notice: string } {
  const data = openDataFolder(folder);
  const rows = readAll(data.database);
  data.close();
  return { rows, notice: data.notices.join() };
}

const remove = (file: string): Damage => (place) => rmSync(join(place, file));
const cut = (file: string, share: number): Damage => (place) => truncateSync(join(place, file), Math.floor(readFileSync(join(place, file)).length * share));
/** Changes one character, or the one behind a text wherever that stands. What could be read still can. */
const change = (file: string, where: number | string): Damage => (place) => {
  const bytes = readFileSync(join(place, file));
  // Flipping the lowest bit keeps the length and turns a letter into its neighbour: "c" (0x63)
  // becomes "b" (0x62).
  for (const at of typeof where === "number" ? [where] : endsOf(where, bytes)) bytes[at] = (bytes[at] ?? 0) ^ 1;
  writeFileSync(join(place, file), bytes);
};

function endsOf(text: string, bytes: Buffer): number[] {
  const ends: number[] = [];
  for (let at = bytes.indexOf(text); at >= 0; at = bytes.indexOf(text, at + 1)) ends.push(at + text.length);
  // A marker that isn't found would leave the file whole, and a test that expects no notice would
  // pass without any damage.
  expect(ends).not.toEqual([]);
  return ends;
}

beforeAll(() => {
  templates = mkdtempSync(join(tmpdir(), "daravor-damage-"));
  const home = join(templates, "home");
  const first = openDataFolder(home);
  for (let number = 1; number <= 20; number += 1) fill(first.database, number);
  first.close();
  cpSync(home, join(templates, "earlier"), { recursive: true });
  const second = openDataFolder(home);
  for (let number = 21; number <= 25; number += 1) fill(second.database, number);
  stored = readAll(second.database);
  // Copied while the second run is still open, so that its log lies beside the database with the
  // numbers 21 to 25, as a kill would leave it. This has to come before the close.
  cpSync(home, join(templates, "killed"), { recursive: true });
  rmSync(join(templates, "killed/host.lock"), { recursive: true });
  second.close();
  cpSync(home, join(templates, "ended"), { recursive: true });
});
afterAll(() => rmSync(templates, { recursive: true, force: true }));

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  folder = mkdtempSync(join(tmpdir(), "daravor-damaged-"));
  return () => rmSync(folder, { recursive: true, force: true });
});

test("each table has a name for the owner, or is none of his", () => {
  // The schema built in memory is the measure: a table without an entry in ownersTables fails
  // here, and so does an entry without a table.
  const all = openDatabase(":memory:").database;
  expect(Object.keys(ownersTables).sort()).toEqual(tablesOf(all).sort());
});

/**
 * The flipped bit makes the first "S" an "R". At byte 18 SQLite keeps the write format, which is 2
 * with a log; 3 makes the file read-only. Byte 62 belongs to the user version, which shifts by
 * 256. Number 7 comes from the first run, so it stands in the database file itself, also in the
 * killed template.
 */
const toFile: [string, Damage][] = [
  ["is deleted", remove(database)],
  ["is emptied", cut(database, 0)],
  ["is cut off", cut(database, 0.6)],
  ["has another first character", change(database, 0)],
  ["claims to be read-only", change(database, 18)],
  ["claims to be newer", change(database, 62)],
  ["has a damaged list of tables", change(database, "CREATE TABLE cha")],
  ...Object.keys(ownersTables).map((table): [string, Damage] => [`has another character in ${table}`, change(database, `${table} 7: `)]),
];
/**
 * Number 23 was stored in the second run and is still in the killed template's log. Byte 17 lies
 * in the log's header of 32 bytes. The last entry needs the log's length, so it builds its damage
 * when applied.
 */
const toLog: [string, Damage][] = [
  ["lost its log", remove(log)],
  ["has an emptied log", cut(log, 0)],
  ["has half of its log", cut(log, 0.5)],
  ["has a log with a damaged header", change(log, 17)],
  ["has another character in its log", change(log, "plans 23: ")],
  ["has another character at the end of its log", (place) => change(log, readFileSync(join(place, log)).length - 9)(place)],
];

describe.each([
  ["a host that has ended", "ended", toFile],
  ["a killed host", "killed", [...toFile, ...toLog]],
])("of %s", (_, template, kinds) => {
  beforeEach(() => cpSync(join(templates, template), folder, { recursive: true }));

  test.each(kinds)("a database that %s is restored as it was, and the owner hears of it", async (_kind, damage) => {
    damage(folder);
    const { rows, notice } = open();
    expect(rows).toEqual(stored);
    expect(notice).toMatch(/^The studio's database was (?:missing and has been restored|damaged and has been repaired).*othing was lost/);
    expect(await dataNoticeFamily(folder)().dataNoticeLoad()).toBe(notice);
  });

  // Byte 40 of a seal lies behind the head of 6 numbers, or 24 bytes: (40 - 24) / 4 = 4, the sum
  // of page 5. The seal's own checksum then fails, and readSeal takes the second seal instead.
  test.each([
    ["the copy", remove(copy)],
    ["the copy", change(copy, "chats 7: ")],
    ["what tells damage", remove(`${database}.seal`)],
    ["what tells damage", change(`${database}.seal`, 40)],
  ])("damage to %s alone costs nothing, and is put right", (_what, damage) => {
    damage(folder);
    expect(open()).toEqual({ rows: stored, notice: "" });
    for (const file of [copy, `${copy}.seal`]) expect(readFileSync(join(folder, file)).equals(readFileSync(join(folder, file.replace(".last-good", ""))))).toBe(true);
  });

  test("both copies may be damaged, as long as it isn't in the same place", () => {
    // Two tables never share a page in SQLite, so what is damaged in one file is sound in the
    // other.
    change(database, "plans 7: ")(folder);
    change(copy, "vault_entries 7: ")(folder);
    change(`${database}.seal`, 40)(folder);
    expect(open()).toEqual({ rows: stored, notice: expect.stringContaining("nothing was lost") });
  });

  test("what is gone from both copies is named, and nothing else is gone", () => {
    for (const file of [database, copy]) change(file, "vault_entries 7: ")(folder);
    const { rows, notice } = open();
    expect(notice).toContain("Parts of your passwords may be missing, wrong, or as they were on ");
    expect({ ...rows, vault_entries: [] }).toEqual({ ...stored, vault_entries: [] });
    expect(rows["vault_entries"]).toHaveLength(25);
  });

  test("without any copy, the studio says that it begins anew, and takes a backup when the owner has one", () => {
    // The seals stay as the sign that a studio worked here: isDamaged takes an absent database
    // with a seal for damage, not for a new folder.
    for (const name of readdirSync(folder)) if (!name.endsWith(".seal")) rmSync(join(folder, name), { recursive: true });
    expect(open().notice).toContain("The studio begins anew. If you have a backup of ");
    const begun = openDataFolder(folder);
    fill(begun.database, 1);
    begun.close();
    cpSync(join(templates, "ended", database), join(folder, database));
    expect(open()).toEqual({ rows: stored, notice: expect.stringContaining("goes on with what it found there") });
  });

  test("an emptied database is restored, and one from the owner's own backup is left in place", () => {
    // Opened past openDataFolder, so that the seal and the copy know nothing of the deletion.
    const emptied = openDatabase(join(folder, database)).database;
    for (const table of tablesOf(emptied)) emptied.exec(`DELETE FROM ${table}`);
    emptied.close();
    expect(open()).toEqual({ rows: stored, notice: expect.stringContaining("nothing was lost") });

    cpSync(join(templates, "earlier", database), join(folder, database));
    const { rows, notice } = open();
    expect(notice).toContain("isn't the one that it last worked with");
    expect(rows["chats"]).toHaveLength(20);
    expect(readdirSync(folder)).toContainEqual(expect.stringMatching(/^studio\.db\.earlier-\d/));
  });
});

test("a new folder begins without a word, also after a kill at once", () => {
  // Without a seal or anything else beside it, wasStudioHere finds no trace, and the empty file
  // counts as new.
  writeFileSync(join(folder, database), "");
  expect(open()).toEqual({ rows: expect.objectContaining({ chats: [] }), notice: "" });
});

test.each([
  ["before it touched the damaged file", () => {}],
  ["when it had set that aside", remove(database)],
])("a repair that a kill broke off %s is finished by the next start, which tells the owner", (_when, kill) => {
  cpSync(join(templates, "ended"), folder, { recursive: true });
  const notice = "The studio's database was damaged and has been repaired.";
  const finished = join(folder, `${database}.repaired`);
  cpSync(join(folder, database), join(finished, database));
  writeFileSync(join(finished, "outcome.json"), JSON.stringify({ notice, setAside: join(folder, "set aside") }));
  change(database, "chats 7: ")(folder);
  kill(folder);
  // A repair made now would also say that nothing was lost, so finding the shorter notice word for
  // word shows that outcome.json was used.
  expect(open()).toEqual({ rows: stored, notice });
  expect(open()).toEqual({ rows: stored, notice: "" });
});

test("what the owner deletes stays deleted, and is in no copy after a month", () => {
  cpSync(join(templates, "ended"), folder, { recursive: true });
  const data = openDataFolder(folder);
  // removed_chats keeps its rows, so isEmpty is false and the database doesn't look like one that
  // was emptied from outside.
  for (const table of tablesOf(data.database)) if (table !== "removed_chats") data.database.exec(`DELETE FROM ${table}`);
  data.close();
  expect(open()).toMatchObject({ rows: { chats: [], chat_messages: [] }, notice: "" });
  const earlier = () => readdirSync(folder).filter((name) => name.startsWith("studio.db.earlier-"));
  expect(earlier()).not.toEqual([]);
  // forgetEarlierCopies goes by the file's time of change, not by the date in its name; 40 days
  // exceed the 30 that are kept.
  for (const name of earlier()) utimesSync(join(folder, name), new Date(), new Date(Date.now() - 40 * 24 * 60 * 60_000));
  expect(open().notice).toBe("");
  expect(earlier()).toEqual([]);
});
