/*
 * Runs the analysis tools end to end: an `AnalysisServer` starts a fresh build of `vesk.ts` as its
 * own process, and the tests reach it through the operations of a window. `beforeAll` makes that
 * build and the sample files, which the calls then name by path. The tests share one server and
 * one family and depend on their order: the first expects that no server is connected yet, and the
 * third switches the mode and leaves it so. Several samples hold a made-up person's name, which
 * must not turn up in an answer.
 */
import { mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createPackage } from "@electron/asar";
import sqlite from "node-sqlite3-wasm";
import { build } from "vite";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { XRayOperations } from "#common/operations/xray-operations.ts";
import { xrayFamily } from "../xray-family.ts";
import { AnalysisServer } from "./analysis-server.ts";

const root = resolve(import.meta.dirname, "../../..");
/** Below the packages that the server needs. */
const builtFolder = join(root, `node_modules/.cache/vesk-${process.pid}`);
const folder = mkdtempSync(join(tmpdir(), "xray-analysis-"));
const at = (name: string) => join(folder, name);
/**
 * With so short an idle time, the first test can watch the server end by itself within its five
 * seconds of waiting.
 */
const server = new AnalysisServer({ program: join(builtFolder, "vesk.js"), idleMs: 300, longestCallMs: 10_000 });
/**
 * A window that swallows what it is sent and never reports that it was closed.
 */
const window = { id: "1", sendEvent: () => {}, sendPicture: () => true, onClosed: () => () => {} };
/**
 * No docked browser is needed here, so the views have nothing to find. The family is kept, because
 * the test of the windows takes further operations from the same one.
 */
const family = xrayFamily({ isAvailable: false, find: () => undefined, lastShown: () => undefined }, server);
const operations = family(window) as XRayOperations;

/**
 * `toolArgs` replaces the path altogether when it is given: `{}` makes a call without its required
 * argument.
 */
function call(toolName: string, path: string, toolArgs: Record<string, unknown> = { path }) {
  return operations.mcpCallTool({ server: "vesk", toolName, toolArgs });
}

/** A zip of empty files. */
function zipOf(names: readonly string[]): Buffer {
  // Both headers of an entry share 26 bytes, in which the length of the name stands at 22. The
  // rest stays zero, which fits files without content. `name.length` counts characters, so the
  // names must be ASCII.
  const entries = names.map((name) => {
    const common = Buffer.alloc(26);
    common.writeUInt16LE(name.length, 22);
    return { name, common };
  });
  const files = entries.map(({ name, common }) => Buffer.concat([Buffer.from("PK\x03\x04"), common, Buffer.from(name)]));
  // The central directory repeats each entry and says where its local header starts, which is the
  // length of the records before it. For the names "a" and "bc", the first record takes 4 + 26 + 1
  // = 31 bytes, so the second entry points to 31.
  const list = entries.map(({ name, common }, index) => {
    const end = Buffer.alloc(14);
    end.writeUInt32LE(Buffer.concat(files.slice(0, index)).length, 10);
    return Buffer.concat([Buffer.from("PK\x01\x02\0\0"), common, end, Buffer.from(name)]);
  });
  // The closing record holds the number of entries twice, then the size of the directory and its
  // start. For "a" and "bc", these are 47 + 48 = 95 bytes, starting at 31 + 32 = 63.
  const end = Buffer.alloc(22);
  end.write("PK\x05\x06");
  end.writeUInt16LE(names.length, 8);
  end.writeUInt16LE(names.length, 10);
  end.writeUInt32LE(Buffer.concat(list).length, 12);
  end.writeUInt32LE(Buffer.concat(files).length, 16);
  return Buffer.concat([...files, ...list, end]);
}

/** Stays open, as in a program that runs: what is new stands only in its log. */
const database = new sqlite.Database(at("shop.db"));

beforeAll(async () => {
  // Must be done before the first call, since the server's program is the `vesk.js` that this
  // build writes.
  await build({
    root, configFile: false, logLevel: "error", publicDir: false,
    build: { ssr: "host/xray/vesk.ts", outDir: builtFolder, emptyOutDir: true },
  });
  // The lock mode has to come before the log: SQLite then keeps the log's index in its own memory
  // and needs no shared one. The tables can be found later only if the log is read together with
  // the database.
  database.exec(`PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL;
    CREATE TABLE customers (id INTEGER PRIMARY KEY, name TEXT);
    CREATE TABLE orders (id INTEGER PRIMARY KEY, customer INTEGER REFERENCES customers (id), total REAL);
    INSERT INTO customers VALUES (1, 'Ana Smith')`);
  writeFileSync(at("app.apk"), zipOf(["AndroidManifest.xml", "classes.dex", "lib/arm64/libshop.so", "res/ana-smith.jpg"]));
  // The second name ends in what looks like an ending, ".Smith", and must be counted among the
  // others.
  writeFileSync(at("letters.zip"), zipOf(["ana-smith.txt", "Letter to Dr.Smith"]));
  writeFileSync(at("add.wasm"), Buffer.from("0061736d0100000001070160027f7f017f030201000707010361646400000a09010700200020016a0b", "hex"));
  writeFileSync(at("letter.txt"), "Dear Ana,");
  // Packs a real source folder, so changes there can alter the number of modules that a later test
  // expects.
  await createPackage(join(root, "host/xray/pages"), at("pages.asar"));
  // A link with another name and ending, to show that the wall goes by the archive behind it.
  symlinkSync(at("pages.asar"), at("harmless.txt"));
}, 60_000);

// The server and the database let go of their files first, since some systems refuse to delete
// what is still open. `force` also accepts a folder that was never made, as after a failed build.
afterAll(async () => {
  await server.close();
  database.close();
  for (const made of [folder, builtFolder]) rmSync(made, { recursive: true, force: true });
});

test("a search starts the server, which ends when nobody needs it", async () => {
  const search = (query: string) => operations.mcpSearchTools({ server: "vesk", query, limit: 8 });
  // Asking for the status must not start the server; the search after it does.
  expect(await operations.mcpGetStatus({ server: "vesk" })).toMatchObject({ ok: true, connected: false, xrayMode: "clean_room_spec" });
  expect(await search("tables of an sqlite file")).toMatchObject({
    ok: true, totalSafeTools: 5, blockedDynamicCount: 0, serverInfo: { version: "1.0.0" },
    matches: expect.toSatisfy(([first]) => first.name === "inspect_sqlite_database" && first.requiredArgs.join() === "path"),
  });
  // A word this short has to match a whole word, so "pe" finds one tool and nothing that merely
  // starts with it.
  expect(await search("pe")).toMatchObject({ matches: [{ name: "binary_overview" }] });
  expect(await search("frida")).toMatchObject({ matches: [] });
  expect(await operations.mcpGetStatus({ server: "vesk" })).toMatchObject({ connected: true, safeStaticTools: 5, pid: expect.any(Number) });
  await vi.waitFor(() => expect(server.running).toBeNull(), 5000);
});

test("the tools tell how a file is built, and nothing that it holds", async () => {
  // Listed before the calls and compared after them: a lock, log or copy that a tool left beside
  // the samples would show.
  const before = readdirSync(folder);
  const texts = [
    [await call("inspect_sqlite_database", at("shop.db")), "customers: id INTEGER key, name TEXT\norders: id INTEGER key, customer INTEGER → customers.id, total REAL"],
    [await call("inspect_zip_package", at("app.apk")), "(Android app) with 4 files"],
    [await call("inspect_zip_package", at("app.apk")), "Code: classes.dex, lib/arm64/libshop.so"],
    [await call("inspect_zip_package", at("letters.zip")), "Kinds of files: .txt 1, others 1"],
    [await call("inspect_wasm_artifact", at("add.wasm")), "Offers (function): add"],
  ] as const;
  // The whole answer is searched for the name, not just its text, so that no other field can carry
  // it either.
  for (const [answer, expected] of texts) {
    expect(answer).toMatchObject({ ok: true, outputText: expect.stringContaining(expected) });
    expect(JSON.stringify(answer)).not.toMatch(/smith/i);
  }
  expect(readdirSync(folder)).toEqual(before);
});

test("what can't be read and what is forbidden gives its reason", async () => {
  const letter = at("letter.txt");
  // The calls run one after the other while this list is built, so they are over before the mode
  // changes below. `studio_program_report` does exist on the server, but a call from here must get
  // the same "not found" as an invented name.
  const refusals = [
    [await call("binary_overview", letter), "no program for Windows or Linux"],
    [await call("inspect_sqlite_database", letter), "no SQLite database"],
    [await call("inspect_wasm_artifact", letter), "no WebAssembly module"],
    [await call("inspect_zip_package", letter), "no zip package"],
    [await call("inspect_zip_package", at("gone.zip")), "There is no file"],
    [await call("binary_overview", letter, {}), "Invalid arguments"],
    [await call("dump_everything", letter), "not found"],
    [await call("studio_program_report", letter), "not found"],
    [await call("frida_attach", letter), "permanently disabled"],
    [await call("inspect_app_archive", at("pages.asar")), "CLEAN-ROOM WALL"],
    [await call("inspect_app_archive", at("harmless.txt")), "CLEAN-ROOM WALL"],
    // Only the owner changes the mode.
    [await operations.mcpCallTool({ server: "vesk", toolName: "inspect_app_archive", toolArgs: { path: at("pages.asar") }, modeOverride: "ui_clone_extend" }), "CLEAN-ROOM WALL"],
  ] as const;
  // `toEqual` allows no further field, so a refusal can't bring part of a result along.
  for (const [answer, reason] of refusals) expect(answer).toEqual({ ok: false, error: expect.stringContaining(reason) });

  // The same call that was refused above now succeeds, which shows that the mode alone made the
  // difference.
  await operations.xraySetMode({ mode: "ui_clone_extend" });
  expect(await call("inspect_app_archive", at("pages.asar"))).toMatchObject({ ok: true, outputText: expect.stringContaining("3 modules") });
});

test("each window keeps to what it has inspected, and a new one goes on with the last", async () => {
  // Both get the same window object; what keeps them apart is that `family` was called twice.
  const other = family(window) as XRayOperations;
  await operations.xrayInspectDesktopBinary({ targetPath: process.execPath });
  await other.xrayInspectDesktopBinary({ targetPath: at("pages.asar") });
  const ofOther = { asar: expect.objectContaining({ asarPath: at("pages.asar") }) };
  // An exact comparison: an `asar` key here would mean that the other window's archive had leaked
  // in.
  expect(await operations.xrayGetLatestReport()).toEqual({ desktopPe: expect.objectContaining({ importDllCount: expect.any(Number) }) });
  expect(await other.xrayGetLatestReport()).toEqual(ofOther);
  expect(await (family(window) as XRayOperations).xrayGetLatestReport()).toEqual(ofOther);
});

test("a hostile archive keeps only the analysis busy", async () => {
  // Ten files in the list share the same 19 MB from offset 0, so a small archive asks for 190 MB
  // of reading.
  const code = Buffer.alloc(19_000_000, "ipcMain ");
  const list = JSON.stringify({ files: Object.fromEntries(Array.from({ length: 10 }, (_, index) => [`${index}.js`, { size: code.length, offset: "0" }])) });
  const head = Buffer.alloc(16);
  // The second number tells where the files begin: 8 + (length + 8) is the end of the 16 bytes and
  // the list, exactly where `code` follows.
  [4, list.length + 8, list.length + 4, list.length].forEach((number, index) => head.writeUInt32LE(number, index * 4));
  writeFileSync(at("hostile.asar"), Buffer.concat([head, Buffer.from(list), code]));
  let [longestMs, last] = [0, performance.now()];
  // Ticks every 5 ms while this process is free. A longer gap between two ticks is time in which
  // something blocked it.
  const pulse = setInterval(() => {
    longestMs = Math.max(longestMs, performance.now() - last);
    last = performance.now();
  }, 5);
  // Both inspections start at once, when the array is built. Their results don't matter here, only
  // how long this process was held up.
  for (const inspect of [operations.xrayInspectAsar({ asarPath: at("hostile.asar") }), operations.xrayInspectDesktopBinary({ targetPath: at("hostile.asar") })]) await inspect;
  clearInterval(pulse);
  // Read here, it took 27 seconds.
  expect(longestMs).toBeLessThan(3000);
});

test("a server that dies during a call is started again for the next one", async () => {
  // Makes sure that a process is running whose `pid` the kill can use.
  await call("inspect_wasm_artifact", at("add.wasm"));
  // Deliberately not awaited: the kill follows in the same turn, before an answer could be
  // received.
  const dying = call("inspect_sqlite_database", at("shop.db"));
  process.kill(server.running?.pid ?? 0, "SIGKILL");
  expect(await dying).toEqual({ ok: false, error: "The analysis server has ended during the call. The next call starts it again." });
  expect(await call("inspect_wasm_artifact", at("add.wasm"))).toMatchObject({ ok: true });
});
