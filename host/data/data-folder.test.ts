/*
 * Puts a data folder into a bad state, opens it with openDataFolder, and checks what is kept, what
 * is refused and what the owner is told. Tests that need a killed host or several hosts at once
 * run scripts in child processes, which load a bundle that has to be built before the first of
 * them starts. The others open and close folders within the test process. Damage is in place
 * before the next open; chats are then read back through the same operations that wrote them, and
 * data.notices tells whether the start had something to report.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import { build } from "vite";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { chatArchiveFamily } from "./chat-archive.ts";
import { coldArchiveFamily } from "./cold-archive.ts";
import { openDataFolder } from "./data-folder.ts";
import { dataNoticeFamily } from "./data-notice.ts";
import { recallFamily } from "./recall-store.ts";

// Beside the packages, for the bundle leaves them out.
const bundle = resolve("node_modules/.cache", `host-data-${process.pid}`);
let folder: string;

// The child processes run plain JavaScript, so the two entry modules are bundled once for all
// tests. The fixed pattern for entry names gives data-folder.js and chat-archive.js, the names
// that startHost imports.
beforeAll(async () => {
  await build({
    configFile: false,
    logLevel: "error",
    build: {
      ssr: true, outDir: bundle, target: "node20",
      rollupOptions: {
        input: ["host/data/data-folder.ts", "host/data/chat-archive.ts"],
        output: { entryFileNames: "[name].js" },
      },
    },
  });
});
afterAll(() => rmSync(bundle, { recursive: true, force: true }));

// Vitest runs the returned function after the test, so each test starts with an empty folder and
// leaves none behind.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "daravor-data-"));
  return () => rmSync(folder, { recursive: true, force: true });
});

/** Runs a script in a process of its own that can open this test's folder. */
function startHost(script: string) {
  // JSON.stringify turns the paths into valid string literals, also where they contain backslashes
  // or quotes.
  const imports = `
    import { openDataFolder } from ${JSON.stringify(join(bundle, "data-folder.js"))};
    import { chatArchiveFamily } from ${JSON.stringify(join(bundle, "chat-archive.js"))};
    const folder = ${JSON.stringify(folder)};
  `;
  return spawn(process.execPath, ["--input-type=module", "-e", imports + script], { stdio: ["ignore", "pipe", "inherit"] });
}

// The first path is a file itself, the second would lie inside a file. Making the folder fails for
// both with a system code such as EEXIST or ENOTDIR, which openDataFolder turns into this message.
test("a folder that can't be written is named, with what to do", () => {
  writeFileSync(join(folder, "file"), "");
  for (const path of [join(folder, "file"), join(folder, "file/data")]) {
    expect(() => openDataFolder(path)).toThrow(`The data folder ${path} can't be used. The studio can't write there. Give yourself the right to, or choose another folder with DARAVOR_HOME.`);
  }
});

test("a host killed while it saves loses nothing it had answered, and leaves nothing half saved", async () => {
  // Round 3 gives "3 " 40,000 times, 80,000 characters a chat and 4.8 million for the 60 chats, so
  // a save takes long enough for a kill to land inside it. The function's source is pasted into
  // the script below, so it may use nothing from outside itself.
  const textOf = (round: number) => `${round} `.repeat(40_000);
  for (const delayMs of [10, 30, 50]) {
    const host = startHost(`
      const save = chatArchiveFamily(openDataFolder(folder).database)().chatArchiveSaveSessions;
      const textOf = ${textOf};
      for (let round = 1; ; round += 1) {
        await save(Array.from({ length: 60 }, (_, chat) => ({ id: "chat " + chat, createdAt: 1, updatedAt: round, text: textOf(round) })));
        console.log(round);
      }
    `);
    // Listened for before the kill, or the exit could pass unnoticed and the wait below would
    // never end.
    const ended = once(host, "exit");
    let answered = 0;
    for await (const line of createInterface({ input: host.stdout })) {
      answered = Number(line);
      // Each round is printed once, so only one timer is set. By then two saves are answered, and
      // the different delays let the kill strike at different points of a later one.
      if (answered === 2) setTimeout(() => host.kill("SIGKILL"), delayMs);
    }
    await ended;
    const data = openDataFolder(folder);
    const chats = await chatArchiveFamily(data.database)().chatArchiveLoadSessions();
    data.close();
    // The host may die after a save is stored but before its number is read here. With 5 answered,
    // a saved round of 6 is right and 4 is a loss.
    const saved = chats[0]?.updatedAt ?? 0;
    expect(saved).toBeGreaterThanOrEqual(answered);
    // All 60 chats must come from the same round, text included. A mixture of two rounds would
    // mean that a save was stored by halves.
    expect(chats.map(({ updatedAt, text }) => updatedAt === saved && text === textOf(saved))).toEqual(Array(60).fill(true));
    expect(data.notices).toEqual([]);
  }
});

test("of hosts that start at once over a killed host's lock, one gets the folder", async () => {
  // The first round starts on a folder without a lock. The second finds the lock that the killed
  // winner of the first left behind.
  for (let round = 1; round <= 2; round += 1) {
    // Starting a process takes a varying time. Each host spins until this common moment, so that
    // the eight attempts collide.
    const together = Date.now() + 700;
    // The interval keeps the winner alive, and its lock valid, until all have answered. The losers
    // print the reason and end by themselves.
    const hosts = Array.from({ length: 8 }, () => startHost(`
      while (Date.now() < ${together});
      try {
        openDataFolder(folder);
        console.log("open");
        setInterval(() => {}, 1000);
      } catch (error) {
        console.log(error.message);
      }
    `));
    const answers = await Promise.all(hosts.map(async (host) => String((await once(host.stdout, "data"))[0]).trim()));
    expect(answers.filter((answer) => answer === "open")).toHaveLength(1);
    expect(answers.filter((answer) => /^Another studio \(process \d+\) uses /.test(answer))).toHaveLength(7);
    // Only hosts that still run are killed and waited for. Waiting for the exit of one that has
    // already ended would hang.
    await Promise.all(hosts.map((host) => host.exitCode === null && host.kill("SIGKILL") && once(host, "exit")));
  }
});

test("a lock holds while its host runs, and not when its process id has passed to another program", () => {
  const data = openDataFolder(folder);
  // The mask drops the file type from the mode and leaves the permissions: the owner alone may
  // enter.
  expect(statSync(folder).mode & 0o777).toBe(0o700);
  expect(() => openDataFolder(folder)).toThrow("Another studio");
  // Removing the lock from the disk must not let a second open through while the first is still in
  // use.
  rmSync(join(folder, "host.lock"), { recursive: true });
  expect(() => openDataFolder(folder)).toThrow("Another studio");
  data.close();
  mkdirSync(join(folder, "host.lock"));
  // The parent of the test process is alive but holds no data folder. Finding its process id in
  // use must therefore not be enough to refuse the folder.
  writeFileSync(join(folder, "host.lock", `${process.ppid}-earlier`), "");
  openDataFolder(folder).close();
});

// The first case replaces the whole file with 12,000 bytes of text. The second leaves the first
// 4096 bytes, with the database header, and overwrites the next two pages, so the file still looks
// like a database at its start.
test.each([
  ["a file of something else", () => Buffer.from("no database ".repeat(1000))],
  ["a page that was overwritten", (file: Buffer) => file.fill(7, 4096, 3 * 4096)],
])("a damaged database is set aside whole, and the start goes on: %s", async (_, damage) => {
  const file = join(folder, "studio.db");
  openDataFolder(folder).close();
  const damaged = damage(readFileSync(file));
  writeFileSync(file, damaged);
  const data = openDataFolder(folder);
  const chats = chatArchiveFamily(data.database)();
  await chats.chatArchiveSaveSessions([{ id: "new", createdAt: 1 }]);
  expect(await chats.chatArchiveLoadSessions()).toEqual([{ id: "new", createdAt: 1, messages: [] }]);
  data.close();
  const setAside = readdirSync(folder).find((name) => name.startsWith("studio.db.damaged-")) ?? "";
  // Compared byte for byte, since the file set aside must be just what was found, not a partly
  // repaired one.
  expect(readFileSync(join(folder, setAside))).toEqual(damaged);
  expect(data.notices).toEqual([expect.stringContaining(setAside)]);
});

/**
 * Pages count from 0 here, while SQLite counts from 1: page 0 holds the header and the root of the
 * list of tables. The buffer is changed in place and returned.
 */
const wipe = (file: Buffer, page: number) => file.fill(0, page * 4096, (page + 1) * 4096);
const pagesWith = (file: Buffer, text: string) =>
  Array.from({ length: file.length / 4096 }, (_, page) => page).filter((page) => file.subarray(page * 4096, (page + 1) * 4096).includes(text));

// Each row gives the file to damage, the damage, how many of the 60 messages may be missing at
// most, and words from the notice. A text such as "early 10 " repeated 120 times is 1080
// characters, so one page of 4096 bytes holds only a few messages. In the log, bytes 9000 to 9099
// fall into the third frame; SQLite's own recovery would drop that frame and all after it, so a
// limit of 4 demands more than that.
test.each<[string, string, (file: Buffer) => Buffer, { lost: number; says: string }]>([
  ["its list of tables", "studio.db", (file) => wipe(file, 0), { lost: 0, says: "repaired" }],
  ["a page of messages that the copy has", "studio.db", (file) => wipe(file, pagesWith(file, "early 7 ")[0] ?? 0), { lost: 0, says: "of your chats" }],
  ["a page of messages that only it had", "studio.db", (file) => wipe(file, pagesWith(file, "late 7 ")[0] ?? 0), { lost: 4, says: "of your chats" }],
  ["its end", "studio.db", (file) => file.subarray(0, -4096), { lost: 4, says: "repaired" }],
  ["what a killed host had still to move", "studio.db-wal", (file) => file.fill(7, 9000, 9100), { lost: 4, says: "repaired" }],
])("a database that has lost %s keeps the rest, and the owner hears of it once", async (_, name, damage, { lost, says }) => {
  const messages = (word: string) => Array.from({ length: 30 }, (_item, index) => ({ id: `${word}${index}`, text: `${word} ${index} `.repeat(120) }));
  const first = openDataFolder(folder);
  await chatArchiveFamily(first.database)().chatArchiveSaveSessions([{ id: "a", createdAt: 1, messages: messages("early") }]);
  first.close();
  const killed = openDataFolder(folder);
  // Every late message is a save of its own to the same chat, and must add to the 30 early ones
  // rather than replace them.
  for (const message of messages("late")) await chatArchiveFamily(killed.database)().chatArchiveSaveSessions([{ id: "a", messages: [message] }]);
  // Without this the newest pages would still lie in the log and hide damage to the main file. For
  // the log's own case they stay there, as nothing moves them by itself.
  if (name === "studio.db") killed.database.exec("PRAGMA wal_checkpoint(TRUNCATE)");
  const namesOfFiles = () => readdirSync(folder).filter((file) => file.startsWith("studio.db") && !file.endsWith(".lock"));
  // Read while the database is open, this is what a kill would leave. A proper close tidies up, so
  // the files are put back from here afterwards. The library's lock is left out, since opening
  // removes it anyway.
  const files = namesOfFiles().map((file) => [join(folder, file), readFileSync(join(folder, file))] as const);
  killed.close();
  for (const file of namesOfFiles()) rmSync(join(folder, file));
  for (const [file, bytes] of files) writeFileSync(file, file.endsWith(`/${name}`) ? damage(bytes) : bytes);

  const data = openDataFolder(folder);
  expect(data.notices).toEqual([expect.stringContaining(says)]);
  const found = (await chatArchiveFamily(data.database)().chatArchiveLoadSessions())[0]?.messages ?? [];
  expect(found.length).toBeGreaterThanOrEqual(60 - lost);
  // Whatever was found must equal a message that was saved; a garbled or invented one fails here.
  expect([...messages("early"), ...messages("late")]).toEqual(expect.arrayContaining(found));
  const notice = dataNoticeFamily(folder)();
  expect(await notice.dataNoticeLoad()).toBe(data.notices[0]);
  await notice.dataNoticeDismiss();
  data.close();
  const next = openDataFolder(folder);
  // After the dismissal the repaired database must open as a sound one, without a second repair or
  // notice.
  expect([next.notices, await notice.dataNoticeLoad()]).toEqual([[], null]);
  next.close();
});

test("damaged search indexes are made anew, and cost nothing else", async () => {
  const before = openDataFolder(folder);
  await chatArchiveFamily(before.database)().chatArchiveSaveSessions([{ id: "kept", createdAt: 1 }]);
  await recallFamily(before.database)()["recall:fts5-upsert"]({ docId: "1", scope: "notes", title: "Tea", body: "green" });
  const messages = [{ id: "m1", role: "user", content: "Green tea", timestamp: 1 }];
  await coldArchiveFamily(before.database)().chatColdAppend({ sessionId: "kept", messages, capsules: [] });
  for (const index of ["recall_index", "cold_index"]) {
    // The update goes through SQL, so the file's pages stay well formed and only the contents of
    // the two full-text indexes become nonsense.
    before.database.exec(`UPDATE ${index}_data SET block = x'ffffffffffffffff'`);
  }
  before.close();
  const data = openDataFolder(folder);
  // The indexes are rebuilt from the texts beside them. Nothing is lost, so there is nothing to
  // tell.
  expect(data.notices).toEqual([]);
  expect(await chatArchiveFamily(data.database)().chatArchiveLoadSessions()).toMatchObject([{ id: "kept", coldMessageCount: 1 }]);
  const found = await recallFamily(data.database)()["recall:fts5-search"]({ query: "green", scopeFilter: "notes" });
  expect(found.hits).toHaveLength(1);
  const cold = await coldArchiveFamily(data.database)().chatColdSearch({ sessionId: "kept", query: "green" });
  expect(cold.hits).toHaveLength(1);
  data.close();
});

test("data of a newer studio is left alone", () => {
  const data = openDataFolder(folder);
  // 1000 lies above 3, the version that this code writes, and below 10,000, from where on a number
  // counts as damage. So it reads as newer data.
  data.database.exec("PRAGMA user_version = 1000");
  data.close();
  expect(() => openDataFolder(folder)).toThrow("newer version");
  // The refused start must leave neither a lock nor a file set aside.
  expect(readdirSync(folder)).toEqual(["studio.db"]);
});
