import { chmodSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { writeFileAtomically } from "../../data/atomic-file.ts";
import { RunningPrograms } from "../../programs/running-programs.ts";
import type { WhenChanged } from "../../views/loaded-parts.ts";
import { OutputLog } from "../output-log.ts";
import { DevServers } from "./dev-servers.ts";
import { howPagesRenew } from "./how-pages-renew.ts";
import { OwnWritings } from "./own-writings.ts";
import type { ServedPage } from "./served-folder.ts";
import { addressOnceServing } from "./serving-script.ts";

let folder: string;
let programs: RunningPrograms;
/**
 * Read through a closure at each look, so a test can flip it while servers run. The hook doesn't
 * reset it: a test that sets it to true has to set it back, or later restarts would wait for ever.
 */
let isAtWork = false;

beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-servers-")));
  programs = new RunningPrograms(join(folder, ".running.lock"));
  // Vitest runs the returned function after each test. The programs are closed first, since they
  // run in the folder that is then removed.
  return async () => {
    await programs.close();
    rmSync(folder, { recursive: true, force: true });
  };
});

function write(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
}

/** Servers with one page open, which has fetched the paths long ago. */
function serve(...fetched: string[]) {
  const page = {
    url: "", toldAt: 0, reloads: 0,
    // Adds one for a call in which any fetched path has changed, however many have. The count
    // therefore tells rounds of reloading, not files.
    renew: async (whenChanged: WhenChanged) => void (page.reloads += Number(fetched.some((path) => whenChanged(path)))),
    load: async (url: string) => void (page.url = url),
  } satisfies ServedPage & { reloads: number };
  const servers = new DevServers(programs, { findPages: () => [page], isAtWork: () => isAtWork });
  const manage = (action: "start" | "status" | "stop") => servers.manage({ action }, folder);
  return { page, servers, manage };
}

test("of plain pages, those are loaded again that have fetched what changes", async () => {
  write({ "index.html": "", "prices.html": "", "prices/tea.jpg": "", "shop/index.html": "", "style.css": "", "notes.md": "" });
  const { page, servers, manage } = serve("/prices", "/style.css", "/new/hat.jpg");
  const { url = "" } = await manage("start");
  expect((await fetch(new URL("/prices", url))).status).toBe(200);
  // Already 1 here, as the start itself renews the open page; later counts are differences from
  // what stood before.
  const opened = page.reloads;
  const reloadsAfter = async (...names: string[]) => {
    const before = page.reloads;
    write(Object.fromEntries(names.map((name) => [name, "new"])));
    await servers.settle(folder);
    return page.reloads - before;
  };
  // The calls run one after the other, as each is awaited within the array. Two fetched files
  // written together still make one reload, and "new/hat.jpg" counts though it didn't exist when
  // it was fetched.
  expect([await reloadsAfter("prices.html"), await reloadsAfter("style.css", "prices.html"), await reloadsAfter("new/hat.jpg")]).toEqual([1, 1, 1]);
  expect(await reloadsAfter("notes.md", "index.html", "shop/index.html")).toBe(0);
  expect(opened).toBe(1);
  // Plain pages have no pid, which is how `folderServedAt` tells them from programs.
  expect([await servers.folderServedAt(Number(new URL(url).port)), await servers.folderServedAt(80)]).toEqual([folder, undefined]);
  await manage("stop");
});

test("a program that each request runs anew has its pages loaded again, whichever of its files changes", async () => {
  // Stands in for PHP under its name, so that the command is still read as "php -S". It ignores
  // its arguments and listens on a free port instead of 80, which is known only from what it
  // prints.
  const php = `#!/usr/bin/env node\nrequire("node:http").createServer((_, response) => response.end()).listen(0, function () { console.log("Server (http://localhost:" + this.address().port + ") started") })`;
  write({ "package.json": JSON.stringify({ scripts: { dev: "php -S localhost:80" } }), "parts/head.php": "", "node_modules/.bin/php": php });
  chmodSync(join(folder, "node_modules/.bin/php"), 0o755);
  const { page, servers, manage } = serve("/");
  const { pid } = await manage("start");
  const before = page.reloads;
  write({ "parts/head.php": "<title>Tea</title>" });
  await servers.settle(folder);
  expect(page.reloads - before).toBe(1);
  // The same pid shows that the pages were renewed without a restart.
  expect(await manage("status")).toMatchObject({ pid, isOutdated: false });
  await manage("stop");
});

test("a server starts anew with the end of the work, takes its pages along, and comes back once a broken file is mended", async () => {
  // Port 0 gives each start another free port, so a restart shows in the address as well.
  const serving = (text: string) => `require("node:http").createServer((_, response) => response.end("${text}")).listen(0, function () { console.log("port " + this.address().port) })`;
  write({ "package.json": JSON.stringify({ scripts: { dev: "node server.js" } }), "server.js": serving("old") });
  const { page, manage } = serve();
  const { url: first = "" } = await manage("start");
  page.url = new URL("/tea?cup=1", first).href;
  const shown = async () => (await fetch(page.url)).text();

  // While somebody works, a change only marks the server as outdated. The old process goes on
  // answering at its first address, even though its file is broken by now.
  isAtWork = true;
  write({ "server.js": "broken(" });
  expect(await manage("status")).toMatchObject({ running: true, url: first, isOutdated: true });
  write({ "server.js": serving("new") });
  isAtWork = false;
  await vi.waitFor(async () => expect(await shown()).toBe("new"), 20_000);
  expect(page.url).toMatch(/\/tea\?cup=1$/);
  expect(page.url).not.toContain(first);

  // Now the restart comes at once and fails. The folder isn't forgotten, because the server ended
  // within 30 seconds of a start that followed an earlier one; so the status can tell the failure,
  // and the next change can start it again.
  write({ "server.js": "broken(" });
  await vi.waitFor(async () => expect(await manage("status")).toMatchObject({ running: false, error: expect.stringContaining("ended"), recentLogs: expect.any(Array) }), 20_000);
  write({ "server.js": serving("mended") });
  await vi.waitFor(async () => expect(await shown()).toBe("mended"), 20_000);
  await manage("stop");
  // After a stop nothing watches over the folder any more. The exact comparison also rules out an
  // error left from the failed restart.
  write({ "server.js": serving("unwanted") });
  expect(await manage("status")).toEqual({ ok: true, cwd: folder, running: false });
});

test("a note leaves a server alone, and a new start leaves it the address that it has told", async () => {
  const serving = (text: string) => `require("node:http").createServer((_, response) => response.end("${text}")).listen(process.env.PORT || 34567, function () { console.log("http://localhost:" + this.address().port) })`;
  write({ "package.json": JSON.stringify({ scripts: { dev: "node server.js" } }), "server.js": serving("old"), "NOTES.md": "-" });
  const { servers, manage } = serve();
  const { pid, url } = await manage("start");
  writeFileAtomically(join(folder, "NOTES.md"), "Ask Bo.");
  // Leaves time for an unwanted restart, which would change the pid.
  await pause(1500);
  expect(await manage("status")).toMatchObject({ pid, isOutdated: false });
  // Reuses the running server. As that prints its address, the hint isn't kept: otherwise the
  // restart would get PORT=34999 and leave the address that was told, on 34567.
  await servers.manage({ action: "start", portHint: 34999 }, folder);
  write({ "server.js": serving("new") });
  await vi.waitFor(async () => expect(await (await fetch(url ?? "")).text()).toBe("new"), 20_000);
});

test("a server that is stopped while it starts anew stays away", async () => {
  // Each start adds an "x" to the log, and the exit takes a second after SIGTERM. This keeps the
  // restart waiting for the old process long enough to be stopped in between.
  const slow = `require("node:fs").appendFileSync("starts.log", "x"); process.on("SIGTERM", () => setTimeout(process.exit, 1000));
    require("node:http").createServer().listen(0, function () { console.log("port " + this.address().port) })`;
  write({ "package.json": JSON.stringify({ scripts: { dev: "node server.js" } }), "server.js": slow });
  const { manage } = serve();
  await manage("start");
  write({ "server.js": `${slow};` });
  expect(await manage("status")).toMatchObject({ isOutdated: true });
  // By now the restart waits in `before.end()`. The stop forgets the folder, which `#start`
  // notices after that wait, and so it spawns nothing.
  await pause(300);
  expect(await manage("stop")).toMatchObject({ hasStopped: true });
  await pause(1000);
  expect(readFileSync(join(folder, "starts.log"), "utf8")).toBe("x");
});

test("what a server writes itself doesn't count: its answers' data, and what comes the same time after each start", () => {
  const writings = new OwnWritings();
  const now = Date.now();
  const left = (changes: Record<string, number>, askedAt: number[] = [], isWorking = false) =>
    [...writings.leaveOut(new Map(Object.entries(changes)), { askedAt, isAtWork: isWorking }).keys()];
  // The request came 100 ms before the changes. "visits.json" is taken for its data, but
  // "prices.json" changed 9 seconds ago, before the request, and "server.js" counts in spite of
  // it.
  expect(left({ "visits.json": now, "prices.json": now - 9_000, "server.js": now, "QA_TEST_PLAN.md": now }, [now - 100])).toEqual(["prices.json", "server.js"]);
  // The same `writings` goes on: "visits.json" was left out before and stays so during work, while
  // "teas.json" is new to it and counts.
  expect(left({ "visits.json": now, "teas.json": now }, [now - 100], true)).toEqual(["teas.json"]);
  const missed = [["bundle.js"], ["bundle.js", "data.json"], ["bundle.js", "server.js"]].map((files) => {
    writings.noteAtStart(new Map(files.map((file) => [file, now])));
    const hasMissed = writings.hasMissedChange;
    writings.noteStart();
    return hasMissed;
  });
  expect(missed).toEqual([false, false, true]);
  vi.useFakeTimers();
  // "beat.json" comes about 4 seconds after each start and is left out from the third time on,
  // even when it then comes after 9. "server.js" comes after 4, 6.1, 8.05 and 15 seconds, without
  // such a rhythm, and counts each time.
  const beats = [4_000, 4_100, 4_050, 9_000].map((age, round) => {
    writings.noteStart();
    vi.advanceTimersByTime(age);
    const beat = left({ "beat.json": now });
    vi.advanceTimersByTime(round * 2_000);
    return [...beat, ...left({ "server.js": now })];
  });
  // Somebody orders on a phone.
  const orders = [1_000, 3_000, 6_000, 2_000, 9_000].map((age) => {
    writings.noteStart();
    vi.advanceTimersByTime(age);
    return left({ "orders.json": now }).length;
  });
  // Stands before the expectations, so that one that fails doesn't leave later tests with fake
  // timers.
  vi.useRealTimers();
  expect(beats).toEqual([["beat.json", "server.js"], ["beat.json", "server.js"], ["server.js"], ["server.js"]]);
  // Without a steady time after the start, "orders.json" counts four times and is left out only at
  // the fifth. During work it counts again.
  expect([...orders, left({ "orders.json": now }, [], true).length]).toEqual([1, 1, 1, 1, 0, 1]);
});

test("a server isn't at the address of another program, whatever it prints", async () => {
  const router = createServer((_request, response) => response.end("Router"));
  await new Promise<void>((resolve) => router.listen(0, "127.0.0.1", resolve));
  const taken = (router.address() as AddressInfo).port;
  const own = `const server = require("http").createServer((_, response) => response.end("Tea")).listen(0, "127.0.0.1", () => console.log("Local: http://127.0.0.1:" + server.address().port + "/"));`;
  // Names the router's port first and its own 1.5 seconds later. The router's port was in use
  // before the spawn, so `address()` gives undefined for it, and `#start` keeps looking until the
  // second one is printed.
  write({ "package.json": JSON.stringify({ scripts: { dev: "node server.js" } }), "server.js": `console.log("ready on http://127.0.0.1:${taken}/"); setTimeout(() => { ${own} }, 1500)` });
  const { url } = await serve().manage("start");
  expect(await fetch(url ?? "").then((answer) => answer.text())).toBe("Tea");
  router.close();
});

test("a program that listens counts as a server once it is quiet, unless something else works beside it, and then starts anew like others", async () => {
  const serving = (text: string) => `require("node:http").createServer((_, response) => response.end("${text}")).listen(process.env.PORT || 0, "127.0.0.1");`;
  // The second program has a child for 2 seconds and ends with it. It is never alone for 300 ms,
  // nor does it reach the 30 seconds allowed beside others, so no address comes of it.
  write({ "api.js": serving("old"), "test.js": `${serving("")} require("node:child_process").spawn("sleep", ["2"]).on("exit", () => process.exit())` });
  const [runner, ofTest] = ["api.js", "test.js"].map((file) => programs.start("node", [file], { cwd: folder, onOutput: () => {} }));
  if (!runner || !ofTest) throw new Error("Nothing runs.");
  const [address = "", none] = await Promise.all([runner, ofTest].map((group) => addressOnceServing(group, () => "", { aloneMs: 300, besideOthersMs: 30_000 })));
  expect(none).toBeUndefined();

  const { servers, manage } = serve();
  const found = { runner, log: new OutputLog(), line: "node api.js", address };
  expect([servers.adopt(found, folder), servers.adopt(found, folder)]).toEqual([true, false]);
  expect(await manage("status")).toMatchObject({ running: true, url: address });
  // This program prints nothing. `adopt` has taken the port from the address as its hint, so the
  // restart gets it as PORT and answers at the same place.
  write({ "api.js": serving("new") });
  await vi.waitFor(async () => expect(await (await fetch(address)).text()).toBe("new"), 20_000);
  await manage("stop");
  await expect(fetch(address)).rejects.toThrow();
});

// Variables, "npx" and flags before or behind the program don't hide it. "start" is the answer for
// a build, for watching without serving, for two programs joined by "&" and for a plain script.
test.each([
  ["vite --port 0", "modules"], ["PORT=3 npx next dev --turbo", "modules"], ["vite build", "start"], ["npx @11ty/eleventy --serve", "itself"], ["eleventy --watch", "start"],
  ["http-server public", "files"], ["php -S localhost:80", "request"], ["node api.js & vite", "start"], ["node server.js", "start"],
])("%s: %s", (command, renewal) => expect(howPagesRenew(command)).toBe(renewal));
