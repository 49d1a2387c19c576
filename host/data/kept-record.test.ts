/*
 * Tests that small records and the notes of interrupted changes withstand damage on the disk. The
 * first test damages a record's file and its copy by turns, then both at once, and reads them
 * through readKeptRecord; the second leaves a broken journal beside an old file. Each works in a
 * temporary folder of its own and asks dataNoticeFamily what the owner is told.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { WholeChanges } from "../checkpoints/whole-changes.ts";
import { dataNoticeFamily } from "./data-notice.ts";
import { keptCopyOf, readKeptRecord, writeKeptRecord } from "./kept-record.ts";

test("a record outlasts damage to its file or to the copy, and what is lost in both is told and kept", async () => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-kept-"));
  const path = join(folder, "devices.json");
  const record = { name: "Living room", ids: ["a1"] };
  const read = () => readKeptRecord(path, "The list of your devices");
  expect(read()).toBeNull();
  // Written without a sum, which readSound lets pass. As there is no copy yet, the read below also
  // writes both files, now with a sum.
  writeFileSync(path, JSON.stringify(record));
  expect(read()).toEqual(record);

  writeKeptRecord(path, record);
  const sound = readFileSync(path, "utf8");
  for (const file of [path, keptCopyOf(path)]) {
    // In turn: valid JSON whose sum no longer fits, JSON without its opening brace, and an empty
    // file.
    for (const damaged of [sound.replace("a1", "a2"), sound.slice(1), ""]) {
      writeFileSync(file, damaged);
      // This read has also put the damaged file right, so the next damage again meets a sound
      // partner.
      expect(read()).toEqual(record);
    }
    rmSync(file);
    expect(read()).toEqual(record);
    writeKeptRecord(path, record);
  }

  for (const file of [path, keptCopyOf(path)]) writeFileSync(file, sound.slice(1));
  expect(read()).toBeNull();
  expect(await dataNoticeFamily(folder)().dataNoticeLoad()).toContain("The list of your devices can't be read any more");
  expect(readdirSync(folder)).toContainEqual(expect.stringMatching(/^devices\.json\.damaged-/));
  rmSync(folder, { recursive: true });
});

test("an interrupted change whose notes are damaged keeps what stood in the files before", async () => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-kept-"));
  const place = join(folder, "whole-changes", "one");
  mkdirSync(join(place, "old"), { recursive: true });
  writeFileSync(join(place, "old", "a.md"), "before");
  writeFileSync(join(place, "journal.json"), '{"folder":');
  vi.spyOn(console, "error").mockImplementation(() => {});
  await new WholeChanges(folder).takeBackInterrupted(async () => false);
  expect(readFileSync(join(place, "old", "a.md"), "utf8")).toBe("before");
  expect(await dataNoticeFamily(folder)().dataNoticeLoad()).toContain(join(place, "old"));
  rmSync(folder, { recursive: true });
});
