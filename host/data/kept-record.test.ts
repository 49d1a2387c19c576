import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { dataNoticeFamily } from "./data-notice.ts";
import { keptCopyOf, readKeptRecord, writeKeptRecord } from "./kept-record.ts";

test("a record outlasts damage to its file or to the copy, and what is lost in both is told and kept", async () => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-kept-"));
  const path = join(folder, "devices.json");
  const record = { name: "Living room", ids: ["a1"] };
  const read = () => readKeptRecord(path, "The list of your devices");
  expect(read()).toBeNull();
  writeFileSync(path, JSON.stringify(record));
  expect(read()).toEqual(record);

  writeKeptRecord(path, record);
  const sound = readFileSync(path, "utf8");
  for (const file of [path, keptCopyOf(path)]) {
    for (const damaged of [sound.replace("a1", "a2"), sound.slice(1), ""]) {
      writeFileSync(file, damaged);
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
