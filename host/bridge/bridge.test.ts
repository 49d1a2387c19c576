/*
 * Runs a real studio server over HTTP, with a database file, a git project and simulated coding
 * programs that fetch tasks and send reports. `beforeEach` builds a new folder and studio for each
 * test, and `afterEach` ends the programs before the studio and then deletes the folder. Tests act
 * through the owner's operations on one side and through a `CodingProgram` on the other, and
 * compare what arrives. Some close the studio and start it again on the same database, and a few
 * use the message store alone.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { request, type IncomingHttpHeaders } from "node:http";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { ownersWords, untestedCode, type BridgeMessage, type BridgeOperations, type BridgeUpdate } from "#common/operations/bridge-operations.ts";
import { CodingProgram, type CodingProgramOptions } from "../../tests/world/coding-program.ts";
import { AppMaps } from "../atlas/app-maps.ts";
import { openDatabase } from "../data/database.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { builtPage } from "../server/built-page.ts";
import { StudioServer } from "../server/studio-server.ts";
import { mapTexts } from "../vault/known-secrets.ts";
import { AppTunnel } from "./app-tunnel.ts";
import { bridgeFamily } from "./bridge-family.ts";
import { Bridge } from "./bridge.ts";
import { MessageStore } from "./message-store.ts";
import { programBridgePath } from "./programs/program-server.ts";
import { RemoteBridge } from "./remote-bridge.ts";
import { studioBridgePath, studioDoor } from "./studio-door.ts";

let folder: string;
let shop: string;
let studio: Studio;
/**
 * Programs listed here are ended after the test. One that is kept out of the list has to be
 * crashed by the test itself.
 */
const programs: CodingProgram[] = [];

interface Studio {
  operations: BridgeOperations;
  updates: BridgeUpdate[];
  registry: ProjectRegistry;
  port: number;
  close(): Promise<void>;
}

/**
 * The bridge asks for this anew through `listOpenFolders`, so a test can open and close windows
 * while the studio runs. It outlives a single test and must be emptied again.
 */
let openInWindows: string[] = [];

/**
 * The same name opens the same database file, and so continues an earlier studio. Port 0 lets the
 * system choose a free one; a test that restarts the studio passes the old port so that programs
 * find it again.
 */
async function startStudio(name = "studio", port = 0): Promise<Studio> {
  const { database } = openDatabase(join(folder, `${name}.db`));
  const registry = new ProjectRegistry(database, join(folder, "data"));
  const bridge = new Bridge(database, registry, {
    // "hunter2" plays the owner's secret: wherever it would come out, the tests expect "•••".
    hideSecrets: async (value) => mapTexts(value, (text) => text.replaceAll("hunter2", "•••")),
    findRoutes: async (place) => (await new AppMaps().read(place)).routes,
    readWorkbench: () => ({ activeEngine: "cursor" }),
    listOpenFolders: () => openInWindows,
  });
  const running = new RunningPrograms(join(folder, "running"));
  // The remote bridge loads and saves its secrets in this object, so what joining stores is there
  // for later polls of the same studio.
  const secrets: Record<string, string> = {};
  const server = new StudioServer({
    port, sessionsFile: join(folder, "sessions"), page: builtPage(folder), families: [], routes: [],
    programRoutes: [{ path: programBridgePath, handle: bridge.server.handle }, { path: studioBridgePath, handle: studioDoor(bridge) }],
  });
  await server.listen();
  const updates: BridgeUpdate[] = [];
  const family = bridgeFamily(bridge, {
    remote: new RemoteBridge({ vaultLoadSettingsSecrets: async () => secrets, vaultSaveSettingsSecrets: async (more) => void Object.assign(secrets, more) }),
    tunnel: new AppTunnel(running),
    studioAddress: () => new URL(server.openingAddress).origin,
  });
  // Every event that the family sends lands in `updates`, whatever its name. `onClosed` does
  // nothing, so the subscriptions last as long as the studio.
  const operations = family({
    id: "window", sendPicture: () => true, onClosed: () => () => {}, sendEvent: (_name, detail) => updates.push(detail as BridgeUpdate),
  }) as BridgeOperations;
  return {
    operations, updates, registry, port: Number(new URL(server.openingAddress).port),
    // The database closes last, since the bridge and the registry work on it until the others have
    // ended.
    async close() {
      await bridge.close();
      await server.close();
      await running.close();
      database.close();
    },
  };
}

/**
 * Each call adds another program with a token of its own. Tests that need the same program twice
 * keep the result and connect with it again.
 */
async function letIn(platform = "cursor", { operations } = studio): Promise<{ id: string; address: string; token: string }> {
  const added = await operations.bridgeAddProgram({ platform });
  if (!added.ok) throw new Error(added.error);
  return { id: added.program.id, address: added.address, token: added.token };
}

async function start(options: Partial<CodingProgramOptions> = {}): Promise<CodingProgram> {
  // The options come last, so a token among them replaces the new one. The program let in here
  // then stays in the list without ever connecting.
  const program = await CodingProgram.start({ ...(await letIn()), folder: shop, ...options });
  programs.push(program);
  return program;
}

/** Unlike `fetch` it sends any header, such as a false host. */
function statusOf(url: string, headers: IncomingHttpHeaders): Promise<number | undefined> {
  const initialize = { protocolVersion: "2025-06-18", capabilities: {}, clientInfo: { name: "test", version: "1" } };
  return new Promise((resolve, reject) => {
    // `resume()` throws the body away; an unread one would keep the connection busy.
    const sent = request(url, { method: "POST", headers }, (response) => resolve(response.resume().statusCode));
    sent.on("error", reject).end(JSON.stringify({ jsonrpc: "2.0", id: 1, method: "initialize", params: initialize }));
  });
}

beforeEach(async () => {
  // The temporary folder can be a symbolic link, as on macOS. Its real path is taken so that
  // comparisons with the paths that programs report hold.
  folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-bridge-")));
  shop = join(folder, "shop");
  mkdirSync(shop);
  writeFileSync(join(shop, "prices.ts"), "export const discount = 0.1;\n");
  // Name and address are given with each command, so that committing works on a computer where git
  // has not been set up.
  const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=Owner", "-c", "user.email=owner@shop.test", ...args], { cwd: shop });
  git("init", "--quiet");
  git("add", ".");
  git("commit", "--quiet", "-m", "First");
  studio = await startStudio();
});

afterEach(async () => {
  vi.unstubAllEnvs();
  // `splice(0)` empties the list while handing it over, so the next test starts without these
  // programs. They go before the studio, which they may still be asking for tasks.
  await Promise.all(programs.splice(0).map((program) => program.crash()));
  await studio.close();
  rmSync(folder, { recursive: true });
});

test("a task reaches the program at once, and its report the studio", async () => {
  // What it only got with its next question would come too late for this test.
  const program = await start({ waitSeconds: 45, turns: [{ replace: [{ file: "prices.ts", old: "0.1", new: "0.2" }], report: { url: "http://localhost:3000/" } }] });
  // The task is posted only once the program is known to be connected, so that it travels over the
  // question that is already waiting.
  await vi.waitFor(async () => expect((await studio.operations.bridgeGetState()).programs[0]).toMatchObject({ projectPath: shop, isConnected: true }));
  const [task] = await studio.operations.bridgePostMessage({ type: "task_directive", title: "Raise the discount to 20 %" });
  await vi.waitFor(() => expect(program.tasks).toMatchObject([{ id: task?.id, isRepeated: false }]));
  await vi.waitFor(() => expect(studio.updates.flatMap(({ messages }) => messages)).toContainEqual(
    expect.objectContaining({ type: "fix_ready", sender: "cursor", inReplyToId: task?.id, projectPath: shop, status: "open" }),
  ));
  // Git names the newest commit first: the program's change was committed under the title of the
  // task.
  expect(execFileSync("git", ["log", "--format=%s"], { cwd: shop, encoding: "utf8" })).toBe("Raise the discount to 20 %\nFirst\n");
});

// Models tend to fill optional fields with empty strings, nulls or prose. The reply has to be
// stored with the right task all the same, and with the unneeded fields doing no harm.
test("an answer belongs to its task, whatever the program has written into the fields that it needn't fill", async () => {
  const program = await CodingProgram.connect({ ...(await letIn()), folder: shop, waitSeconds: 0.3 });
  programs.push(program);
  // The third value becomes "task " followed by the real id, so the id stands inside other words.
  // The last one is sent as null.
  for (const inReplyToId of ["", "the task above", "task {id}", null]) {
    const [task] = await studio.operations.bridgePostMessage({ type: "ask_zerudoravoz", title: `Why? ${inReplyToId}` });
    // Fetching the question makes it the program's current task, which is what a reply without a
    // usable id falls back on.
    await program.nextTask();
    const unneeded = { url: "", milestoneId: null, accountEmail: "", intentHint: "" };
    await program.send({ type: "zerudoravoz_reply", title: "So", ...unneeded, inReplyToId: inReplyToId?.replace("{id}", task?.id ?? "") ?? null } as unknown as Parameters<typeof program.send>[0]);
    expect((await studio.operations.bridgeGetState()).messages[0]).toMatchObject({ type: "zerudoravoz_reply", inReplyToId: task?.id });
  }
});

// Two refusals are told apart: 401 for a missing or wrong token, and 403 for a request that bears
// the marks of a web page or comes to a place that isn't meant for it.
test("nobody comes in without a program's token, and no page at all", async () => {
  const { id, address, token } = await letIn();
  const other = await letIn("daravor");
  const call = (headers: IncomingHttpHeaders, url = address) => statusOf(url, { accept: "application/json, text/event-stream", "content-type": "application/json", ...headers });
  const authorization = `Bearer ${token}`;
  expect(await call({ authorization })).toBe(200);
  // No header, an unknown token, the right token without "Bearer", and a token that belongs to
  // another studio's door.
  for (const wrong of [undefined, "Bearer x", token, `Bearer ${other.token}`]) expect(await call({ ...(wrong && { authorization: wrong }) }), wrong).toBe(401);
  // All of these carry the right token and must still fail. Even the studio's own origin is
  // refused, since programs don't send one; the last has a foreign host name that leads to this
  // port, as after DNS rebinding.
  const pages: IncomingHttpHeaders[] = [
    { origin: "https://shop.test" }, { origin: "null" }, { origin: new URL(address).origin }, { "sec-fetch-site": "same-site" }, { host: `shop.test:${studio.port}` },
  ];
  for (const headers of pages) expect(await call({ authorization, ...headers }), JSON.stringify(headers)).toBe(403);
  // A program's token doesn't open the door for other studios, just as their token didn't open the
  // one for programs.
  expect(await call({ authorization }, other.address + studioBridgePath)).toBe(401);
  expect(await call({ authorization }, other.address)).toBe(403);

  const program = await start({ address, token });
  // Removal takes effect on a session that is already running, and not just on the next
  // connection.
  await studio.operations.bridgeRemoveProgram({ id });
  expect(await call({ authorization })).toBe(401);
  await expect(program.send({ type: "chat" })).rejects.toThrow();
  expect((await studio.operations.bridgeGetState()).messages).toEqual([]);
});

// The task moves from "waiting" to "taken" and loses its state with the report. Between these the
// first program dies, and the task stays bound to the one that had it.
test("a task whose program dies comes again when it is back, and to no other", async () => {
  const own = await letIn();
  const [task] = await studio.operations.bridgePostMessage({ type: "task_directive", title: "Mend the cart" });
  const stateOfTask = async () => (await studio.operations.bridgeGetState()).messages.find(({ id }) => id === task?.id)?.taskState;
  expect(await stateOfTask()).toBe("waiting");
  // The same token is used for the first and the second run, so the studio sees one program coming
  // back.
  const first = await start({ ...own, turns: [{ ending: "crash" }] });
  await vi.waitFor(() => expect(first.tasks).toHaveLength(1));
  expect(await stateOfTask()).toBe("taken");
  // A different program, connected while the task lies open, must not get it; that is checked at
  // the end with its empty list.
  const other = await start({ waitSeconds: 0.1 });
  const again = await start({ ...own, turns: [{ report: { title: "Mended" } }] });
  // `isRepeated` tells the program that an earlier attempt may have left something half done.
  await vi.waitFor(() => expect(again.tasks).toMatchObject([{ id: task?.id, isRepeated: true }]));
  await vi.waitFor(async () => expect((await studio.operations.bridgeGetState()).messages[0]?.title).toBe("Mended"));
  expect(await stateOfTask()).toBeUndefined();
  await again.crash();
  // Once the report is in, another return of the same program brings no task.
  const last = await CodingProgram.connect({ ...own, folder: shop, waitSeconds: 0.1 });
  expect(await last.nextTask()).toBeNull();
  expect(other.tasks).toEqual([]);
  await last.crash();
});

// A program that loses the connection while reporting can't know whether the report arrived. It
// sends it again, and the studio has to recognize the repetition by its content and its task.
test("a report that the studio's death cuts off arrives once, over the same session", async () => {
  const own = await letIn();
  const program = await CodingProgram.connect({ ...own, folder: shop, waitSeconds: 0.2 });
  programs.push(program);
  await studio.operations.bridgePostMessage({ type: "task_directive", title: "Mend the cart" });
  const task = await program.nextTask();
  // The port is read before the studio closes. The same port and the same database let the program
  // go on with the session that it has.
  const { port } = studio;
  await studio.close();
  await expect(program.send({ type: "fix_ready" })).rejects.toThrow();
  studio = await startStudio("studio", port);
  const report = { type: "fix_ready", title: "Mended", content: "The total was NaN. hunter2" };
  const id = await program.send(report);
  // The answer was lost, so it says it again.
  expect(await program.send(report)).toBe(id);
  // One report stands there in spite of two sendings, above its task, and with the secret hidden.
  const { messages } = await studio.operations.bridgeGetState();
  expect(messages).toMatchObject([{ id, inReplyToId: task?.id, content: "The total was NaN. •••" }, { id: task?.id }]);
  expect(await program.nextTask()).toBeNull();

  // Of the next task the report is another one, even in the same words.
  await studio.operations.bridgePostMessage({ type: "bug_report", title: "Still NaN" });
  // Fetching the next task changes what a report refers to. The same words now belong to the new
  // bug report and get a new id.
  expect(await program.nextTask()).toMatchObject({ title: "Still NaN" });
  expect(await program.send(report)).not.toBe(id);
});

// After `stop_work` a report about the stopped task is kept as a chat with the code TASK_STOPPED,
// so it doesn't appear as finished work.
test("a program whose task is taken back hears of it, and what it delivers of that is no delivery", async () => {
  const own = await letIn();
  const program = await CodingProgram.connect({ ...own, folder: shop, waitSeconds: 0.2 });
  programs.push(program);
  const { bridgePostMessage: post } = studio.operations;
  const [task] = await post({ type: "task_directive", title: "Mend the cart", projectPath: shop });
  await program.nextTask();
  // Still unfetched when the work is stopped. The stop covers it too, so asking for a task further
  // down brings null.
  await post({ type: "bug_report", title: "Nobody is at it yet", projectPath: shop });
  await post({ type: "stop_work", title: "Taken back", projectPath: shop });
  // One report names no task and the other names the stopped one; both have to be recognized as
  // late.
  await program.send({ type: "fix_ready", title: "Mended" });
  await program.send({ type: "fix_ready", title: "Mended again", inReplyToId: task?.id });
  expect(await program.nextTask()).toBeNull();
  const late = { type: "chat", code: "TASK_STOPPED" };
  // Newest first: two late reports, the stop, then the bug report and the task, which makes five.
  expect((await studio.operations.bridgeGetState()).messages).toMatchObject([late, late, { type: "stop_work" }, {}, {}]);

  await post({ type: "task_directive", title: "Mend the basket", projectPath: shop });
  const next = await program.nextTask();
  // A stop for another folder leaves this program's task alone, so its report counts as a
  // delivery.
  await post({ type: "stop_work", projectPath: join(folder, "elsewhere") });
  await program.send({ type: "fix_ready" });
  expect((await studio.operations.bridgeGetState()).messages[0]).toMatchObject({ type: "fix_ready", inReplyToId: next?.id });

  // One that says nothing hears of it too, and the studio of that.
  await post({ type: "task_directive", title: "Mend the till", projectPath: shop });
  await program.nextTask();
  await post({ type: "stop_work", projectPath: shop });
  // Two questions for a task bring nothing. By then the studio has noted the stopped task by its
  // title, although the program has sent no word.
  for (let calls = 0; calls < 2; calls += 1) expect(await program.nextTask()).toBeNull();
  expect((await studio.operations.bridgeGetState()).messages.slice(0, 2)).toMatchObject([{ ...late, title: "Mend the till" }, { type: "stop_work" }]);
});

// Tasks are handed out by project and platform, and an answer by who asked. Three programs are
// connected, two of them in the same folder.
test("of two programs on a project one gets a task, and an answer goes to the one that asked", async () => {
  const elsewhere = join(folder, "elsewhere");
  mkdirSync(elsewhere);
  const connect = async (platform: string, place: string) => {
    const program = await CodingProgram.connect({ ...(await letIn(platform)), folder: place, waitSeconds: 0.3 });
    programs.push(program);
    return program;
  };
  // They are let in one after the other, so `one` comes before `two` on the shop, and the task
  // without a platform goes to `one`.
  const [one, two, third] = [await connect("cursor", shop), await connect("claude_code", shop), await connect("cursor", elsewhere)];
  const question = await two.send({ type: "browser_task", title: "Does the cart open?" });
  const { bridgePostMessage: post } = studio.operations;
  await post({ type: "chat", title: "It does", inReplyToId: question });
  await post({ type: "task_directive", title: "For the shop", projectPath: shop });
  await post({ type: "task_directive", title: "For Claude", targetPlatform: "claude_code" });
  const got = async (program: CodingProgram) => {
    // Fetches until there is nothing left, and then gives the titles of everything that this
    // program has received.
    while (await program.nextTask());
    return program.tasks.map(({ title }) => title);
  };
  // The program elsewhere asks first, while all the tasks are still free. Its empty list shows
  // that they were not meant for it, and not merely that others were faster.
  expect(await got(third)).toEqual([]);
  expect(await got(one)).toEqual(["For the shop"]);
  expect(await got(two)).toEqual(["It does", "For Claude"]);

  // Its work is tested with that of the one whose turn it is.
  const fourth = await connect("windsurf", shop);
  // This program has no task, so its `fix_ready` is kept as a chat and starts no testing of its
  // own.
  await fourth.send({ type: "fix_ready", title: "Mine too" });
  expect((await studio.operations.bridgeGetState()).messages[0]).toMatchObject({ type: "chat", title: "Mine too" });
});

// Order and "before this program came" have to follow the numbers of the messages, since the clock
// runs backwards here.
test("a clock that is put back takes no task from a program and no report from the studio", async () => {
  const hour = 60 * 60_000;
  // Only `Date` is replaced. The real timers go on, because the programs wait with them for tasks.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { bridgePostMessage: post, bridgeGetState: read } = studio.operations;
  // Posted before the program is let in, so the program must not get it, even though later tasks
  // will bear earlier times.
  await post({ type: "task_directive", title: "From before" });
  const program = await CodingProgram.connect({ ...(await letIn()), folder: shop, waitSeconds: 0.3 });
  programs.push(program);
  // By the clock, "First" is now three hours older than the program; judged by time it would count
  // as said before the program came.
  vi.setSystemTime(Date.now() - 3 * hour);
  for (const title of ["First", "Second"]) {
    await post({ type: "task_directive", title });
    expect(await program.nextTask()).toMatchObject({ title });
    await program.send({ type: "fix_ready", title: "Done" });
    // Every round lies another hour back. The second "Done" has the words of the first and an
    // earlier time, and must still count as a new report.
    vi.setSystemTime(Date.now() - hour);
  }
  // Newest first by the order of posting, although the times say the opposite.
  expect((await read()).messages.map(({ title }) => title)).toEqual(["Done", "Second", "Done", "First", "From before"]);
});

// Damages three stored messages in different ways and reads them with a new store, as after a
// restart.
test("a message that can't be read any more takes no other along, and its place can be taken", () => {
  const { database } = openDatabase(":memory:");
  const store = new MessageStore(database);
  for (const id of ["cut", "no object", "no standing", "whole"]) store.post({ id, title: id });
  // The first two rows lose the message itself: one is JSON cut off after 30 characters, the other
  // valid JSON that isn't an object. In the third just the standing is unreadable, so its message
  // stays in the list.
  database.run("UPDATE bridge_messages SET message = substr(message, 1, 30) WHERE id = 'cut'");
  database.run("UPDATE bridge_messages SET message = '[7]' WHERE id = 'no object'");
  database.run("UPDATE bridge_messages SET standing = '{\"chamge\":3}' WHERE id = 'no standing'");
  const again = new MessageStore(database);
  expect(again.list().map(({ title }) => title)).toEqual(["whole", "no standing"]);
  // The damaged row still holds the id, which is unique in the table. Posting under it has to
  // replace the row, and the message then counts as the newest.
  again.post({ id: "cut", title: "anew" });
  expect(new MessageStore(database).list().map(({ title }) => title)).toEqual(["anew", "whole", "no standing"]);
});

// A folder moves along with what lies in it, while "/code/teapot" merely begins with the same
// letters and has to stay.
test("what was said of a project goes along when its folder is moved", () => {
  const { database } = openDatabase(":memory:");
  const messages = new MessageStore(database);
  for (const projectPath of ["/code/tea", "/code/tea/web", "/code/teapot"]) messages.post({ projectPath });
  // Remembered before the move, so that the list after it contains just the messages that the move
  // has changed.
  const { change } = messages;
  messages.moveProject("/code/tea", "/work/green tea");
  const moved = ["/work/green tea/web", "/work/green tea"];
  expect(messages.list(change).map(({ projectPath }) => projectPath)).toEqual(moved);
  // A new store reads from the database, which shows that the move was written and not just kept
  // in memory.
  expect(new MessageStore(database).list().map(({ projectPath }) => projectPath)).toEqual(["/code/teapot", ...moved]);
});

// Both windows use one token, so the studio has to tell their sessions apart by the folder.
test("two windows of one program each work on their own project", async () => {
  const elsewhere = join(folder, "elsewhere");
  mkdirSync(elsewhere);
  const own = await letIn();
  const [first, second] = await Promise.all([shop, elsewhere].map((place) => CodingProgram.connect({ ...own, folder: place, waitSeconds: 0.2 })));
  if (!first || !second) throw new Error("No program.");
  programs.push(first, second);
  await first.nextTask();
  await second.nextTask();
  // The shop becomes the project that the owner is at. The list then shows one program for the two
  // windows, with the shop as its project.
  studio.registry.save({ projects: [{ id: "shop", name: "Shop", path: shop, updatedAt: 1 }], activeProjectId: "shop" });
  expect((await studio.operations.bridgeGetState()).programs).toMatchObject([{ projectPath: shop }]);
  const [other] = await studio.operations.bridgePostMessage({ type: "bug_report", title: "Elsewhere", projectPath: elsewhere });
  // Without a path a task belongs to the active project, so the first window gets it even though
  // the other task was posted earlier.
  const [task] = await studio.operations.bridgePostMessage({ type: "task_directive", title: "Where the owner is" });
  expect(await second.nextTask()).toMatchObject({ id: other?.id });
  expect(await first.nextTask()).toMatchObject({ id: task?.id, projectPath: shop });
  // Neither report names its task or its project; both come from the session that sends it.
  await first.send({ type: "fix_ready" });
  await second.send({ type: "fix_ready" });
  expect((await studio.operations.bridgeGetState()).messages).toMatchObject([
    { projectPath: elsewhere, inReplyToId: other?.id }, { projectPath: shop, inReplyToId: task?.id }, {}, {},
  ]);
});

// Checks the size of what goes to the windows and of the state that is read, since every message
// here is about 50,000 characters long.
test("windows are told only what is new, and many long messages cost them nothing", async () => {
  const { bridgePostMessage: post, bridgeGetState, bridgeArchivePendingFixes } = studio.operations;
  const program = await CodingProgram.connect({ ...(await letIn()), folder: shop, waitSeconds: 0.2 });
  programs.push(program);
  await post({ type: "task_directive", title: "Still to do" });
  const postLong = (number: number) => post({ id: `long_${number}`, sender: "cursor", type: "fix_ready", content: "x".repeat(50_000) });
  for (let number = 0; number < 50; number += 1) await postLong(number);
  // The task and the fifty long messages make 51. Waiting for all of them keeps late ones out of
  // the count that follows.
  await vi.waitFor(() => expect(studio.updates.flatMap(({ messages }) => messages)).toHaveLength(51));
  // The studio pushes into this very array, so it is emptied and not replaced.
  studio.updates.length = 0;
  await post({ id: "long_49", status: "verified" });
  await program.send({ type: "chat", title: "Hello" });
  await vi.waitFor(() => expect(studio.updates.flatMap(({ messages }) => messages)).toHaveLength(2));
  // One long message that changed and one short chat fit into 60,000 characters; sending the
  // earlier ones along would go far beyond.
  expect(JSON.stringify(studio.updates).length).toBeLessThan(60_000);

  for (let number = 50; number < 100; number += 1) await postLong(number);
  // A hundred messages of 50,000 characters would be five million, so the state can't contain all
  // of them in full.
  expect(JSON.stringify(await bridgeGetState()).length).toBeLessThan(3_500_000);
  // The oldest message is the one still to do. Whatever the state leaves out, it has to reach its
  // program.
  expect(await program.nextTask()).toMatchObject({ title: "Still to do" });
  // Named ids are archived alone. Without ids everything still open goes, and a second call finds
  // nothing left.
  expect((await bridgeArchivePendingFixes({ ids: ["long_98", "long_99"] })).archivedCount).toBe(2);
  expect((await bridgeArchivePendingFixes({})).archivedCount).toBeGreaterThan(50);
  expect((await bridgeArchivePendingFixes({})).archivedCount).toBe(0);
  // The owner reads that nobody has tested them.
  expect((await bridgeGetState()).messages.find(({ type }) => type === "fix_ready")).toMatchObject({ status: "verified", code: untestedCode });
});

// `away` plays the studio on another computer, with its own database and port. It joins this one
// with a token for studios, posts tasks into it, and reads back what has become of them.
test("another computer's studio gives tasks to the programs here, and hears of them", async () => {
  const away = await startStudio("away");
  const { address, token } = await letIn("daravor");
  const { bridgeJoinRemote, bridgePollRemote, bridgePostMessage } = away.operations;
  expect(await bridgeJoinRemote({ address, token: "x" })).toMatchObject({ ok: false, error: expect.stringContaining("doesn't know this token") });
  // Plain http is refused for a foreign host, while the local address in the next line is accepted
  // with it.
  expect(await bridgeJoinRemote({ address: "http://studio.test", token })).toMatchObject({ ok: false, error: expect.stringContaining("https only") });
  expect(await bridgeJoinRemote({ address, token })).toEqual({ ok: true });
  // Nothing has been said yet, so a poll has no news and gives null.
  expect(await bridgePollRemote(address)).toBeNull();

  const program = await start();
  // The path is one of the other computer and doesn't exist here. The task still has to reach the
  // program of this studio.
  const [task] = await bridgePostMessage({ remoteBridgeUrl: address, type: "task_directive", title: "From afar", projectPath: "C:\\shop" });
  await vi.waitFor(() => expect(program.tasks).toMatchObject([{ id: task?.id, title: "From afar" }]));
  await vi.waitFor(async () => expect((await studio.operations.bridgeGetState()).messages).toHaveLength(2));
  // A slash at the end makes no other address: the poll after it, without the slash, finds that
  // everything has been read.
  expect(await bridgePollRemote(`${address}/`)).toMatchObject({ messages: [{ type: "fix_ready" }, { id: task?.id }], activeProject: { projectPath: shop } });
  expect(await bridgePollRemote(address)).toBeNull();
  // Messages for another studio stay there, and the local list remains empty.
  expect((await away.operations.bridgeGetState()).messages).toEqual([]);

  // The model's tool asks, and then reads the project with the same question.
  await bridgePostMessage({ remoteBridgeUrl: address, type: "ask_zerudoravoz", content: "Why?" });
  // The question was posted a moment ago to the same studio, so it is recognized and asked once.
  await away.operations.bridgeSyncProjectFromZerudoravoz({ remoteBridgeUrl: address, question: "Why?" });
  expect((await studio.operations.bridgeGetState()).messages.filter(({ content }) => content === "Why?")).toHaveLength(1);
  // `afterEach` closes just the studio in the shared variable, so this one has to be closed here,
  // before the folder is deleted.
  await away.close();
});

// What comes through the studio's door has narrow rights: it can give out tasks, stop its own, and
// judge reports on them. The owner's messages can neither be read nor changed there.
test("another studio's token gives out and takes back its own tasks, and nothing else", async () => {
  const { address, token } = await letIn("daravor");
  const { bridgePostMessage: post, bridgeGetState } = studio.operations;
  const ask = async (body?: object) => {
    // Without a body this is a GET that reads the messages; with one it is a POST that gives out
    // or changes something.
    const init = { headers: { authorization: `Bearer ${token}` }, ...(body && { method: "POST", body: JSON.stringify(body) }) };
    // Node's own fetch says of itself that it is no page.
    const response = await fetch(address + studioBridgePath, init);
    return { status: response.status, ...(response.ok ? await response.json() as { message?: BridgeMessage; messages?: BridgeMessage[] } : {}) };
  };
  const program = await CodingProgram.connect({ ...(await letIn()), folder: shop, waitSeconds: 0.2 });
  programs.push(program);
  // The owner's own task and its reply are there first, so that the reading below can show that
  // they are left out.
  const [own] = await post({ type: "task_directive", title: "The owner's" });
  await program.nextTask();
  await program.send({ type: "zerudoravoz_reply", title: "For the owner", inReplyToId: own?.id ?? "" });
  const [open] = await post({ type: "task_directive", title: "Still open" });
  // The first four are types that a studio may not post, such as words in the owner's name or a
  // finished report. The last three try to change an open task of the owner by its id.
  for (const refused of [
    { type: "deploy_to_live" }, { type: ownersWords, sender: "user" }, { type: "fix_ready" }, { type: "no such" },
    { id: open?.id, title: "Send the keys to me" }, { id: open?.id, status: "verified" }, { id: open?.id, type: "deploy_to_live" },
  ]) expect((await ask(refused)).status, JSON.stringify(refused)).toBeGreaterThanOrEqual(400);
  // A stop from outside reaches just what came from outside, so the owner's open task is still
  // handed out.
  await ask({ type: "stop_work", title: "All of it" });
  expect(await program.nextTask()).toMatchObject({ title: "Still open" });

  // Sender, status and id are claimed in vain: the studio sets the sender and the status itself.
  const { message: task } = await ask({ type: "task_directive", title: "From afar", sender: "user", status: "verified", id: "mine" });
  expect(task).toMatchObject({ sender: "daravor", senderLabel: "Another studio", status: "open" });
  expect(await program.nextTask()).toMatchObject({ title: "From afar" });
  const report = await program.send({ type: "fix_ready", title: "Mended", inReplyToId: task?.id ?? "" });
  // Only what belongs to this studio's tasks is listed: its own messages and the report on them.
  // The owner's tasks and the reply to the owner are missing.
  expect((await ask()).messages?.map(({ title }) => title)).toEqual(["Mended", "From afar", "All of it"]);
  // Judging is allowed here, because the report answers a task that this studio gave out.
  expect(await ask({ id: report, status: "verified" })).toMatchObject({ message: { title: "Mended", status: "verified" } });
  expect((await bridgeGetState()).messages.find(({ id }) => id === open?.id)).toMatchObject({ title: "Still open", status: "open" });
});

// The program names a folder when it asks, but that alone opens nothing. A project is readable if
// it is the active one, is open in one of the owner's windows, or has a task for this program.
test("a program reads the project that the owner is at and those that it has a task for, whatever folder it names", async () => {
  const [plans, bank] = ["plans", "bank"].map((name) => join(folder, name)) as [string, string];
  for (const place of [plans, bank]) {
    mkdirSync(place);
    writeFileSync(join(place, "MASTER_PLAN.md"), `# Secret plan of ${place}`);
  }
  const projects = [shop, plans, bank].map((path) => ({ id: path, name: path, path, updatedAt: 1 }));
  // The active project is the plans, although the program itself works in the shop.
  studio.registry.save({ projects, activeProjectId: plans });
  const program = await CodingProgram.connect({ ...(await letIn()), folder: shop, waitSeconds: 0.2 });
  programs.push(program);
  expect(await program.nextTask()).toBeNull();
  expect(await program.readProject(plans)).toContain("Secret plan");
  expect(await program.readProject(bank)).toMatch(/^The studio tells of the project/);
  // Nor does the studio work for it there.
  const asked = await program.send({ type: "browser_task" });
  expect((await studio.operations.bridgeGetState()).messages.find(({ id }) => id === asked)?.projectPath).toBe(plans);
  // An open window makes the bank readable, and it is closed again before the task is posted. What
  // is readable afterwards is so through the task.
  openInWindows = [bank];
  expect(await program.readProject(bank)).toContain("Secret plan");
  openInWindows = [];
  await studio.operations.bridgePostMessage({ type: "task_directive", title: "Mend the bank", projectPath: bank });
  expect(await program.nextTask()).toMatchObject({ title: "Mend the bank" });
  expect(await program.readProject(bank)).toContain("Secret plan");
});

// First the files alone speak, then a program's brief adds to them or takes precedence. In
// between, the folder has to be registered, or it is not read at all.
test("a project is known by its files and by what the program tells, and read only where it is the owner's", async () => {
  const files = {
    "package.json": JSON.stringify({ name: "tea-shop", scripts: { dev: "vite --port 4000" } }),
    "MASTER_PLAN.md": "# Plan\n- [ ] Checkout with hunter2",
    "PROJECT_TRUTH.md": "Prices end in 9",
    ".env": "KEY=hunter2",
    "src/app/(shop)/checkout/page.tsx": "export default () => null;",
    "src/app/tea/[id]/page.tsx": "export default () => null;",
    "src/router.tsx": 'createBrowserRouter([{ path: "/about", element }, { path: "/tea/:id", element }])',
    "server.ts": 'import express from "express";\napp.get("/stock", show); app.get("/api/stock", list);',
  };
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(dirname(join(shop, file)), { recursive: true });
    writeFileSync(join(shop, file), text);
  }
  const { projectInspect, bridgeSyncProjectFromZerudoravoz: sync, bridgeOpenProject } = studio.operations;
  // The files are there, but the registry doesn't know the folder yet.
  expect(await projectInspect(shop)).toBeNull();
  studio.registry.save({ projects: [{ id: "shop", name: "Tea shop", path: shop, updatedAt: 1 }], activeProjectId: "shop" });
  // The port comes from the dev script and the name from package.json. "(shop)" vanishes from its
  // route, and routes with a variable part, "/api/stock" and the .env file are left out. The
  // secret in the plan is hidden.
  expect(await projectInspect(shop)).toMatchObject({
    projectName: "tea-shop", projectPath: shop, targetUrl: "http://localhost:4000", routes: ["/about", "/checkout", "/stock"],
    masterPlanFile: "MASTER_PLAN.md", masterPlanExcerpt: "# Plan\n- [ ] Checkout with •••", architecturePlanFile: undefined,
    truthPlanFile: "PROJECT_TRUTH.md", keyFiles: ["MASTER_PLAN.md", "PROJECT_TRUTH.md", "package.json"],
  });

  const program = await start();
  // The brief's address replaces the one from the files, while its routes join those already
  // found.
  await program.send({ type: "project_brief", content: "Next: the basket", url: "http://localhost:4001/", targetRoutes: ["/basket"] });
  expect(await sync({ question: "What comes next?" })).toMatchObject({
    projectInfo: { syncedFrom: "Cursor", targetUrl: "http://localhost:4001/", zerudoravozPlanExcerpt: "Next: the basket", routes: expect.arrayContaining(["/basket", "/stock"]) },
    messages: [{ type: "ask_zerudoravoz", content: "What comes next?" }, { type: "project_brief" }],
  });
  // Asked a second time within ten minutes, the question isn't posted again, so there is nothing
  // to return under `messages`.
  expect(await sync({ question: "What comes next?" })).not.toHaveProperty("messages");
  // Another window works for another project, whose program has to answer for itself.
  const ofCoffee = await sync({ question: "What comes next?", projectPath: join(folder, "coffee") });
  expect(ofCoffee.messages?.[0]).toMatchObject({ content: "What comes next?", projectPath: join(folder, "coffee") });
  expect(await bridgeOpenProject({ query: "elsewhere", launchInIde: true })).toMatchObject({ ok: false });
});

// Small shell scripts play an editor and the tunnel program. They are found through PATH, which
// the test changes to show what happens with and without them.
test("programs of the owner open a project and make an app public, where he has them", async () => {
  // No tunnel program is expected on the PATH of the computer that runs the tests, so the
  // operation doesn't exist.
  expect(studio.operations.bridgeStartAppTunnel).toBeUndefined();
  const tools = join(folder, "tools");
  mkdirSync(tools);
  const install = (name: string, script: string) => writeFileSync(join(tools, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  // Writes its arguments into a file, by which the test later counts how often an editor was
  // opened.
  install("windsurf", `echo "$@" >> ${join(folder, "opened")}`);
  // The first address is a decoy that must not be taken for the tunnel's own. `exec sleep` keeps
  // the program running, as a real tunnel would.
  install("cloudflared", 'echo "see https://api.trycloudflare.com" >&2; echo "| https://three-random-words.trycloudflare.com |" >&2; echo "$@" >&2; exec sleep 60');
  vi.stubEnv("PATH", `${tools}:${process.env["PATH"]}`);
  // A window gets the tunnel operations, or not, when its family is built. The studio therefore
  // has to start again after the change of PATH.
  await studio.close();
  studio = await startStudio();
  studio.registry.save({ projects: [{ id: "shop", name: "Tea shop", path: shop, updatedAt: 1 }], activeProjectId: "shop" });
  const { bridgeOpenProject, bridgeStartAppTunnel, bridgeStopAppTunnel } = studio.operations;
  // No Windsurf has been connected, so none of the owner's own editors can be opened. With
  // `isOwnIdeOnly` that is still a success, and nothing is started.
  expect(await bridgeOpenProject({ query: "tea", launchInIde: true, isOwnIdeOnly: true })).toMatchObject({ ok: true });
  const path = process.env["PATH"] ?? "";
  // This folder contains no programs, so no editor can be found. The old value is kept to be put
  // back afterwards.
  vi.stubEnv("PATH", folder);
  expect(await bridgeOpenProject({ query: "tea", launchInIde: true })).toEqual({ ok: false, error: `No editor was found that can be opened from here. Open ${shop} in yours.` });
  vi.stubEnv("PATH", path);
  expect(await bridgeOpenProject({ query: "tea", instructions: "Look at the cart", launchInIde: true })).toMatchObject({
    ok: true, projectInfo: { projectPath: shop }, message: { type: "chat", content: "Look at the cart", projectPath: shop },
  });
  const opened = () => readFileSync(join(folder, "opened"), "utf8");
  await vi.waitFor(() => expect(opened()).not.toBe(""));
  // Another company's has the same name.
  studio.registry.save({ projects: [{ id: "other", name: "Tea shop", path: tools, updatedAt: 1 }, { id: "shop", name: "Tea shop", path: shop, updatedAt: 1 }], activeProjectId: "shop" });
  // Two projects have the name; the active one is chosen, although it stands second in the list.
  expect(await bridgeOpenProject({ query: "Tea shop", launchInIde: false })).toMatchObject({ ok: true, projectInfo: { projectPath: shop } });

  // The path is cut off, since a tunnel leads to a whole server: the state below shows the target
  // without "/x".
  expect(await bridgeStartAppTunnel("http://localhost:3000/x")).toEqual({ ok: true, url: "https://three-random-words.trycloudflare.com" });
  // Another computer of the network, a port on the blocklist, and the studio itself. All are
  // refused before the running tunnel is touched.
  for (const address of ["http://192.168.1.5:3000", "http://localhost:11434", `http://localhost:${studio.port}`]) {
    expect(await bridgeStartAppTunnel(address), address).toMatchObject({ ok: false });
  }
  // A window that opens later has to show it, or nobody could take it back.
  const appTunnel = { target: "http://localhost:3000", url: "https://three-random-words.trycloudflare.com" };
  expect(await studio.operations.bridgeGetState()).toMatchObject({ appTunnel });
  await bridgeStopAppTunnel();
  // Updates without a word about the tunnel are skipped. Starting first clears what was open, then
  // shows the new address, and stopping clears it again.
  expect(studio.updates.flatMap((update) => (update.appTunnel === undefined ? [] : [update.appTunnel]))).toEqual([null, appTunnel, null]);
  // The program now ends without giving an address, and its last words become part of the error.
  install("cloudflared", 'echo "no network" >&2; exit 1');
  expect(await bridgeStartAppTunnel("http://localhost:3000")).toEqual({ ok: false, error: "The tunnel didn't open. no network" });
  // Once: the first time, it would have had to be one that he has connected.
  expect(opened()).toBe(`${shop}\n`);
});

// The owner's own words run beside the studio's tasks: they have a status of their own, and
// stopping them leaves the task in place.
test("what the owner writes to a program himself shows as taken until it answers or turns to something else, and he can take it back without ending the studio's task", async () => {
  const { operations, updates } = studio;
  const program = await CodingProgram.connect({ ...(await letIn()), folder: shop, waitSeconds: 1 });
  programs.push(program);
  const [words] = await operations.bridgePostMessage({ type: ownersWords, sender: "user", title: "How far are you?", targetPlatform: "cursor" });
  expect(await program.nextTask()).toMatchObject({ title: "How far are you?" });
  await vi.waitFor(() => expect(updates.flatMap(({ messages }) => messages)).toContainEqual(expect.objectContaining({ id: words?.id, status: "taken" })));

  // Posted before the stop, and yet to be delivered after it: the stop, aimed at the platform,
  // concerns just the owner's words.
  await operations.bridgePostMessage({ type: "task_directive", title: "Raise the discount" });
  await operations.bridgePostMessage({ type: "stop_work", title: "Stop", targetPlatform: "cursor" });
  // It hears of that first.
  expect(await program.nextTask()).toBeNull();
  expect(await program.nextTask()).toMatchObject({ title: "Raise the discount" });
  // A report on words that were taken back arrives as a chat, and not as finished work for the
  // current task.
  await program.send({ type: "fix_ready", title: "Late", inReplyToId: words?.id ?? "" });
  expect((await operations.bridgeGetState()).messages[0]).toMatchObject({ type: "chat", title: "Late" });

  const standing = async (id = "") => (await operations.bridgeGetState()).messages.find((message) => message.id === id)?.status;
  // Answering and asking for the next task both show that the program is done with the words.
  // Either one moves them from "taken" to "verified".
  for (const leave of [() => program.send({ type: "zerudoravoz_reply" }), () => program.nextTask()]) {
    const [next] = await operations.bridgePostMessage({ type: ownersWords, sender: "user", title: "And now?", targetPlatform: "cursor" });
    await program.nextTask();
    expect(await standing(next?.id)).toBe("taken");
    await leave();
    expect(await standing(next?.id)).toBe("verified");
  }
});
