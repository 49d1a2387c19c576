/*
 * Tests what the studio makes of a database file that somebody has put into its folder: an earlier
 * one, one from another computer, or a damaged one. beforeAll builds one home in three runs and
 * keeps copies of it from each. The tests fill a fresh folder from these copies, exchange single
 * files and open it; start sums up which chats were found and what the owner is told. The kept
 * copies are only read, so no test depends on another.
 */
import { copyFileSync, cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { openDataFolder } from "../data-folder.ts";

const file = "studio.db";
const log = `${file}-wal`;

let states: string;
let folder: string;
const stateOf = (name: string) => join(states, name);

function addChats(database: Database, first: number, last: number): void {
  for (let number = first; number <= last; number += 1) {
    const id = `chat ${number}`;
    // The number doubles as updated_at, which start reads back. The long title brings a chat to
    // about 300 bytes, so that sixty of them spread over several pages of 4096 bytes.
    database.run("INSERT INTO chats (id, updated_at, chat) VALUES (?, ?, ?)", [id, number, JSON.stringify({ id, title: id.repeat(40) })]);
  }
}

/** Copies the folder as it lies there while the studio runs. */
function copyAtWork(name: string): void {
  cpSync(join(states, "home"), stateOf(name), { recursive: true });
  // A copied lock would name this process, which still runs, and placeLock would refuse the
  // folder.
  rmSync(join(stateOf(name), "host.lock"), { recursive: true, force: true });
}

/** "1-50": the chats that the studio finds, and what it says. */
function start(): { chats: string; notice: string } {
  const data = openDataFolder(folder);
  const numbers = data.database.all("SELECT updated_at AS number FROM chats ORDER BY number").map(({ number }) => Number(number));
  data.close();
  // The numbers must run 1, 2, 3 without a gap; only then does "1-45" stand for all 45 chats.
  expect(numbers).toEqual(numbers.map((_, index) => index + 1));
  return { chats: `${numbers[0] ?? 0}-${numbers.at(-1) ?? 0}`, notice: data.notices.join("\n\n") };
}

beforeAll(() => {
  states = mkdtempSync(join(tmpdir(), "daravor-states-"));
  const home = join(states, "home");
  // All three runs work on the same home, so the states build on each other: 1-40, then 1-45, then
  // 1-60.
  for (const [first, last, name] of [[1, 40, "first"], [41, 45, "second"], [46, 60, "third"]] as const) {
    const data = openDataFolder(home);
    addChats(data.database, first, last);
    // Taken before close, while the log still lies beside the file; the copy under the plain name
    // is taken after it.
    copyAtWork(`${name} at work`);
    data.close();
    cpSync(home, stateOf(name), { recursive: true });
  }
});
afterAll(() => rmSync(states, { recursive: true, force: true }));

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  folder = mkdtempSync(join(tmpdir(), "daravor-back-"));
  // Vitest runs the function that beforeEach gives back once the test is over.
  return () => rmSync(folder, { recursive: true, force: true });
});

const put = (state: string, ...files: string[]) => {
  for (const name of files) copyFileSync(join(stateOf(state), name), join(folder, name));
};

// In the first row the folder holds chats 1-60, and a file and log with 1-45 are put over it. The
// studio must go on with 1-45: it neither returns to its newer chats nor mixes the two.
test.each<{ here: string; brings: [state: string, ...files: string[]]; chats: string }>([
  { here: "third", brings: ["second at work", file, log], chats: "1-45" },
  { here: "third at work", brings: ["second at work", file, log], chats: "1-45" },
  { here: "third at work", brings: ["first", file], chats: "1-40" },
  { here: "third at work", brings: ["second", file], chats: "1-45" },
  // The log alone is of no use to any other file.
  { here: "third", brings: ["second at work", log], chats: "1-60" },
  { here: "third at work", brings: ["second at work", log], chats: "1-60" },
  { here: "first", brings: ["third at work", log], chats: "1-40" },
])("into a studio $here, $brings bring back the chats $chats", ({ here, brings: [state, ...files], chats }) => {
  cpSync(stateOf(here), folder, { recursive: true });
  put(state, ...files);
  const back = start();
  expect(back.chats).toBe(chats);
  expect(back.notice).not.toBe("");
  // The second start has nothing to tell, since the first has made the file that was brought the
  // studio's own.
  expect(start()).toEqual({ chats, notice: "" });
});

test.each<[string, () => void, string]>([
  ["a file with its log", () => put("second at work", file, log), "1-45"],
  ["a file beside a log that isn't its own", () => (put("first", file), put("third at work", log)), "1-40"],
  ["all that another computer had while it ran", () => cpSync(stateOf("third at work"), folder, { recursive: true }), "1-60"],
])("on a new computer, %s opens whole", (_, bring, chats) => {
  bring();
  expect(start().chats).toBe(chats);
});

test("what the studio had before is one file, which the owner can put back a month long", () => {
  cpSync(stateOf("third at work"), folder, { recursive: true });
  // Dated 60 days back, the files are older than the month that the notice promises. What is set
  // aside must still be there after the start.
  for (const name of readdirSync(folder)) utimesSync(join(folder, name), new Date(), new Date(Date.now() - 60 * 24 * 60 * 60_000));
  put("first", file);
  const { notice } = start();
  expect(notice).toContain("goes on with what it found there: 40 chats and 0 projects.");
  const kept = /is kept for a month as (\S+):/.exec(notice)?.[1] ?? "";
  // This one file goes back without a log, and must hold all 60 chats by itself.
  copyFileSync(kept, join(folder, file));
  expect(start().chats).toBe("1-60");
});

test("a smaller backup is the owner's choice, and a damaged one gives all that can still be read", () => {
  const begun = openDataFolder(folder);
  addChats(begun.database, 1, 3);
  begun.close();
  // Held in memory, because the next line copies the third state over this folder.
  const small = readFileSync(join(folder, file));
  cpSync(stateOf("third"), folder, { recursive: true });
  writeFileSync(join(folder, file), small);
  expect(start().chats).toBe("1-3");

  put("third", file);
  const bytes = readFileSync(join(folder, file));
  const torn = bytes.indexOf("chat 60chat 60");
  // Overwrites the first eight bytes of the page that holds chat 60, its header, and leaves the
  // rows behind it alone. Text found at 9000, for example, gives 9000 - 808 = 8192.
  writeFileSync(join(folder, file), bytes.fill(7, torn - (torn % 4096), torn - (torn % 4096) + 8));
  const data = openDataFolder(folder);
  expect(data.database.get("SELECT count(*) AS count FROM chats")?.["count"]).toBeGreaterThan(40);
  // Both notices are expected in this order: first that the file is another one, then what was
  // lost of it.
  expect(data.notices.join()).toMatch(/isn't the one that it last worked with.*Parts of your chats/s);
  data.close();
});

test.each(["cut off", "no database ".repeat(1000)])("where nothing can be read any more, the studio says so", (text) => {
  cpSync(stateOf("first"), folder, { recursive: true });
  // Without the other files there is no copy left to fall back on.
  for (const name of readdirSync(folder)) if (name !== file) rmSync(join(folder, name), { recursive: true });
  writeFileSync(join(folder, file), text);
  expect(start()).toEqual({ chats: "0-0", notice: expect.stringContaining("nothing in it can be read any more. The studio begins anew. If you have a backup") });
});
