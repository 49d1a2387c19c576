/*
 * Moves, deletes or overwrites the data folder under a running studio and checks that no save is
 * accepted which wouldn't last. A refused save makes the studio look at its files at once; a
 * folder that returns is opened anew behind the same database object, while a foreign database
 * needs a new start. Each test reopens the folder at the end, so that the rows come from the disk
 * and not from the connection that was open.
 */
import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { openDataFolder, type DataFolder } from "./data-folder.ts";
import { dataNoticeFamily } from "./data-notice.ts";
import { writeWithCopy } from "./kept-record.ts";

let place: string;
/**
 * Lies one level below the temporary place, which leaves room beside it for moved folders and
 * backups.
 */
let folder: string;
let data: DataFolder;

beforeEach(() => {
  place = mkdtempSync(join(tmpdir(), "daravor-place-"));
  folder = join(place, "data");
  data = openDataFolder(folder);
  return () => {
    data.close();
    rmSync(place, { recursive: true, force: true });
  };
});

const save = (number: number) => data.database.run("INSERT INTO chats (id, updated_at, chat) VALUES (?, ?, '{}')", [`chat ${number}`, number]);
const saved = () => data.database.all("SELECT updated_at AS number FROM chats ORDER BY number").map(({ number }) => number);
const told = () => dataNoticeFamily(folder)().dataNoticeLoad();

/**
 * Nobody brings the deleted folder back: the studio has to write it out itself, parent folder
 * included, and leaves a notice of that.
 */
const gone: [string, { leave(): void; comeBack(): void; notice?: RegExp }][] = [
  ["was moved", { leave: () => renameSync(folder, `${folder}-moved`), comeBack: () => renameSync(`${folder}-moved`, folder) }],
  ["was on a disk that was pulled out", {
    leave: () => renameSync(folder, `${folder}-moved`),
    // Another connection of the same disk has other files for the system.
    comeBack: () => cpSync(`${folder}-moved`, folder, { recursive: true }),
  }],
  ["was deleted", { leave: () => rmSync(place, { recursive: true }), comeBack: () => {}, notice: /was deleted while the studio was running\. Your chats, .* are back/ }],
];

test.each(gone)("while the folder is gone that %s nothing counts as saved, the owner hears of it, and then it goes on", async (_, { leave, comeBack, notice }) => {
  writeWithCopy(join(folder, "vault.key"), "key");
  save(1);
  leave();
  expect(() => save(2)).toThrow(`The studio's data folder ${folder} is gone.`);
  expect(await told()).toContain("is gone. Put it back, or connect its disk again.");
  comeBack();
  // A deleted folder is written out only after it has been gone for a second, so the save is tried
  // again until it succeeds.
  await vi.waitFor(() => save(2), { timeout: 5000 });
  save(3);
  if (notice) expect(await told()).toMatch(notice);
  else expect(await told()).toBe(null);
  data.close();
  data = openDataFolder(folder);
  // Number 2 appears once, so the refused attempts left nothing behind.
  expect(saved()).toEqual([1, 2, 3]);
  expect(data.notices).toEqual([]);
  expect(readFileSync(join(folder, "vault.key"), "utf8")).toBe("key");
});

// Here the bytes of the same file change under the open database. In the next test another file
// takes its place.
test.each([true, false])("a backup that is copied over the running studio's database stays whole, also where that has nothing yet: %s", (isEmpty) => {
  const file = join(folder, "studio.db");
  save(1);
  save(2);
  data.close();
  const backup = readFileSync(file);
  if (isEmpty) rmSync(folder, { recursive: true });
  data = openDataFolder(folder);
  if (!isEmpty) save(3);
  writeFileSync(file, backup);
  expect(() => save(4)).toThrow("End the studio and start it again to go on with that one.");
  // Closing must not write either, or pages of the old database would end up in the backup.
  data.close();
  data = openDataFolder(folder);
  expect(saved()).toEqual([1, 2]);
});

test("a backup that is put back while the studio runs stays as it is, and so does what the studio had", async () => {
  save(1);
  data.close();
  cpSync(folder, join(place, "backup"), { recursive: true });
  data = openDataFolder(folder);
  save(2);
  rmSync(folder, { recursive: true });
  cpSync(join(place, "backup"), folder, { recursive: true });
  expect(() => save(3)).toThrow("End the studio and start it again to go on with that one.");
  data.close();
  // While the trouble lasts, it hides the kept notice. Closing clears the trouble, so only now can
  // the notice be read.
  expect(await told()).toMatch(/What it had until then is kept for a month as \S+\.$/);
  data = openDataFolder(folder);
  expect(saved()).toEqual([1]);
  data.close();
  const kept = readdirSync(folder).find((name) => name.startsWith("studio.db.earlier-")) ?? "";
  // The kept file must work as a database by itself. It has number 2, which the backup lacks.
  renameSync(join(folder, kept), join(folder, "studio.db"));
  data = openDataFolder(folder);
  expect(saved()).toEqual([1, 2]);
});
