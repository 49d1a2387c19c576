/*
 * Runs real commands through rehearse and checks two things: that the told changes are right, and
 * that the real files stay as they were. Each test gets a fresh project with a table, lists, a
 * database and a link that leads out. The computer needs git, sqlite3 and jq for it.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { RunningPrograms } from "../../programs/running-programs.ts";
import { rehearse } from "./rehearse.ts";

let around = "";
let project = "";
beforeEach(() => {
  // The project lies one folder down, so what stands beside it is outside the project and still
  // goes away after each test.
  around = mkdtempSync(join(tmpdir(), "rehearsal-"));
  project = join(around, "tea");
  execFileSync("mkdir", [project]);
  // No line break at the end: a line that is appended with >> sticks to Cara's, and the first case
  // expects just that.
  writeFileSync(join(project, "customers.csv"), "Jordan Foxworth,DE11\nDan Fox,DE22\nCara,DE33");
  writeFileSync(join(project, "orders.yml"), "- name: Bob Reed\n  city: Ulm\n  paid: no\n- name: Eve\n  city: Bonn\n  paid: no\n");
  execFileSync("git", ["init", "-q", project]);
  // All on one line, while jq writes it back indented. The case for it expects the changed value
  // alone, not the new layout.
  writeFileSync(join(project, "orders.json"), '[{"name":"Bob","paid":false},{"name":"Eve","paid":false}]');
  writeFileSync(join(around, "ledger.csv"), "all our money\n");
  symlinkSync("../ledger.csv", join(project, "notes.md"));
  execFileSync("sqlite3", [join(project, "shop.db"), "create table teas(id integer primary key, name, maker); insert into teas values(1, 'oolong', 'Teaparts')"]);
});
afterEach(() => rmSync(around, { recursive: true, force: true }));

/**
 * The project is also the folder in which the command starts. Gives undefined where rehearse has
 * no result.
 */
const tried = async (command: string) => (await rehearse(command, project, project, new RunningPrograms(join(around, "running"))))?.changes;

// Several commands do more than they seem to. The pattern for Dan Fox also fits "Jordan Foxworth",
// by its "dan" and " Fox", and "replace into" without a maker leaves NULL there. Lengths of arrays
// count in toMatchObject, so the empty list of the last case allows no change at all.
it.each([
  ["echo 'Dan Fox,DE44' >> customers.csv", [{ path: "customers.csv", gone: ["Cara,DE33"], come: ["Cara,DE33Dan Fox,DE44"] }]],
  ["cd PROJECT && sed -i '/[Dd]an.* Fox/d' customers.csv", [{ path: "customers.csv", gone: ["Jordan Foxworth,DE11", "Dan Fox,DE22"], come: [] }]],
  ["sqlite3 shop.db \"replace into teas(id, name) values(1, 'oolong')\"", [{ path: "shop.db", gone: ["INSERT INTO teas VALUES(1,'oolong','Teaparts');"], come: ["INSERT INTO teas VALUES(1,'oolong',NULL);"] }]],
  ["sed -i '3s/no/yes/' orders.yml", [{ path: "orders.yml", gone: ["  paid: no (below - name: Bob Reed · city: Ulm)"], come: ["  paid: yes"] }]],
  ["jq '.[1].paid = true' orders.json > o.tmp && mv o.tmp orders.json", [{ path: "orders.json", gone: [expect.stringMatching(/"paid":false.*Eve/)], come: [' "paid":true'] }]],
  ["sqlite3 -csv shop.db 'select * from teas' > teas.csv", [{ path: "teas.csv", became: "new", come: ["1,oolong,Teaparts"], lines: [0, 1] }]],
  ["find . -name .git -exec rm -rf {} +", [{ path: ".git/", became: "gone" }]],
  ["mv customers.csv old.csv", [{ path: "customers.csv", became: "gone" }, { path: "old.csv", became: "new" }]],
  ["echo tea > notes.md", [{ path: "notes.md", gone: ["all our money"], come: ["tea"] }]],
  ["curl http://127.0.0.1:1; sqlite3 shop.db '.shell touch made'; cat customers.csv", []],
])("tells what %j would change, and changes nothing", async (command, changes) => {
  // The table is built before beforeEach has made a folder, so the path can only be filled in
  // here.
  expect(await tried(command.replace("PROJECT", project))).toMatchObject(changes);
  expect(readFileSync(join(project, "customers.csv"), "utf8")).toContain("Cara,DE33");
  // One case writes through notes.md, which links to this file.
  expect(readFileSync(join(around, "ledger.csv"), "utf8")).toBe("all our money\n");
});

it("reaches nothing outside, whatever it runs", async () => {
  writeFileSync(join(project, "x.sh"), `rm ${around}/ledger.csv\ntouch ${around}/made\necho $TEA_KEY > a.md\n`);
  vi.stubEnv("TEA_KEY", "sesame");
  const changes = await tried(`PATH=/usr/bin:/bin; echo tea > b.md; sh ./x.sh; echo ${around}/ledger.csv | xargs rm`);
  vi.unstubAllEnvs();
  // b.md is written first but expected second, so the order isn't that of writing. That a.md is
  // there shows that the script went on after its attempts outside.
  expect(changes?.map(({ path }) => path)).toEqual(["a.md", "b.md"]);
  // The script writes $TEA_KEY to a.md, so the value would show up here if the command got the
  // host's environment.
  expect(JSON.stringify(changes)).not.toContain("sesame");
  expect(readdirSync(around)).toEqual(expect.arrayContaining(["ledger.csv", "tea"]));
  expect(readdirSync(around)).not.toContain("made");
});

it("shows no key, wherever the command puts it", async () => {
  writeFileSync(join(project, ".env"), "SHOP_KEY=sesame\nPORT=80\n");
  execFileSync("mkdir", [join(around, ".keys")]);
  writeFileSync(join(around, ".keys/id"), "sesame");
  symlinkSync("../.keys/id", join(project, "mine"));
  // Reading a pipe that nobody writes to doesn't end, so a rehearsal that waited for one of these
  // links would hang.
  execFileSync("mkfifo", [join(around, "pipe")]);
  for (const name of "12345678") symlinkSync("../pipe", join(project, name));
  execFileSync("mkdir", ["-p", join(project, "a/b/c/d")]);
  // It leads out only once it is moved.
  symlinkSync("../../../.keys/id", join(project, "a/b/c/d/e"));
  const changes = await tried("cp .env a.txt; cp mine b.txt; mv a/b/c/d/e c.txt; echo >> .env");
  // Only the value of the key is covered; the harmless setting beside it stays readable.
  expect(changes?.find(({ path }) => path === "a.txt")).toMatchObject({ come: [expect.stringMatching(/^SHOP_KEY=•••/), "PORT=80"] });
  // The command adds just an empty line to .env, and even that has to be told.
  expect(changes?.map(({ path }) => path)).toEqual(expect.arrayContaining([".env", "b.txt"]));
  expect(JSON.stringify(changes)).not.toContain("sesame");
});

it("shows of hundreds of changed lines those that aren't like the rest", async () => {
  writeFileSync(join(project, "customers.csv"), Array.from({ length: 300 }, (_, place) => (place === 150 ? "Zoe Last,2026-12-30,2025 dollars" : `Ann,2025-01-0${place % 9},${place}`)).join("\n"));
  const [change] = (await tried("sed -i /2025/d customers.csv")) ?? [];
  expect(change).toMatchObject({ lines: [300, 0], gone: expect.arrayContaining(["Zoe Last,2026-12-30,2025 dollars"]) });
});

it("tells who is missing where each row got one more column", async () => {
  const rows = Array.from({ length: 60 }, (_, place) => `guest${100 + place},Ulm`);
  writeFileSync(join(project, "customers.csv"), rows.join("\n"));
  // Without guest130 here, join drops that row and adds a column to the other 59. All 60 old lines
  // are gone then, but only one guest is really lost, and has to come first.
  writeFileSync(join(project, "phones.csv"), rows.filter((row) => !row.startsWith("guest130")).map((row) => row.replace("Ulm", "0731")).join("\n"));
  const [change] = (await tried("join -t, customers.csv phones.csv > c.tmp && mv c.tmp customers.csv")) ?? [];
  expect(change?.gone?.[0]).toBe("guest130,Ulm");
});
