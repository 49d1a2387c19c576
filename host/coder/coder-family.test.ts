/*
 * Tests running scripts, managing development servers, listing files and auditing git changes,
 * with real shells, servers and repositories. Each test gets its own data folder, project and list
 * of running programs, which are closed and removed after it. `openWindow` builds the operations
 * as one page would have them, and several windows of a test share the same `programs`. Many tests
 * set a trap, a command that leaves a file behind when it runs, and then look whether that file
 * exists. They need git, Node, npm, Python and a system with /proc.
 */
import { execFileSync, spawn } from "node:child_process";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer, type AddressInfo } from "node:net";
import { once } from "node:events";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import { openDatabase } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { coderFamily } from "./coder-family.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { findServerAddress } from "./servers/server-address.ts";

let data: { path: string; database: ReturnType<typeof openDatabase>["database"] };
let project: string;
let programs: RunningPrograms;

// The function that this returns runs after each test. It closes the programs before it deletes
// the folder, as they work in there and their list lies in it.
beforeEach(async () => {
  data = { path: realpathSync(mkdtempSync(join(tmpdir(), "daravor-coder-"))), database: openDatabase(":memory:").database };
  const created = await projectFileFamily(data)().projectsCreate({ name: "tea" });
  project = created.ok ? created.project.path : "";
  // As in a folder that the owner has brought along.
  rmSync(join(project, ".git"), { recursive: true });
  programs = new RunningPrograms(join(data.path, "running"));
  return async () => {
    await programs.close();
    rmSync(data.path, { recursive: true, force: true });
  };
});

/**
 * Stands in for a page with `onClosed` alone, so a family that uses more of the window fails here.
 * The returned `close` looks up the variable when it is called and so reaches a listener that was
 * registered in the meantime; without one it does nothing.
 */
function openWindow() {
  let close = () => {};
  const window: Partial<PageWindow> = { onClosed: (listener) => (close = listener) };
  return { ...(coderFamily(data, programs)(window as PageWindow) as Required<ReturnType<ReturnType<typeof coderFamily>>>), close: () => close() };
}

function write(name: string, text: string): void {
  mkdirSync(join(project, name, ".."), { recursive: true });
  writeFileSync(join(project, name), text);
}

/**
 * A process that has ended but hasn't been collected by its parent keeps its entry in /proc, with
 * the state Z behind the name in brackets. It counts as ended here, as does one without an entry.
 */
function isRunning(pid: string): boolean {
  try {
    return !readFileSync(`/proc/${pid}/stat`, "utf8").includes(") Z");
  } catch {
    return false;
  }
}

test("git starts nothing of a folder for what only tells what a command would do", async () => {
  const { coderRunScript } = openWindow();
  write("watch.sh", "touch started");
  // Two traps: `git status` would run the fsmonitor command, and `git ls-remote` the uploadpack
  // one. The remote's name has an equals sign in it, at which git's `-c name=value` would split,
  // so its settings can't be overridden that way. This command itself runs without `onlyReads`, as
  // it has to write.
  const begin = "git init -q . && git config core.fsmonitor 'sh watch.sh' && git config remote.o=x.url . && git config remote.o=x.uploadpack 'sh watch.sh'";
  expect((await coderRunScript({ command: begin, cwd: project })).exitCode).toBe(0);
  expect((await coderRunScript({ command: "git -c core.quotepath=off status --porcelain", cwd: project, onlyReads: true })).stdout).toContain("?? watch.sh");
  expect((await coderRunScript({ command: "git ls-remote o=x", cwd: project, onlyReads: true })).stderr).toContain("not allowed");
  // Both traps create this file, so its absence shows that neither has run.
  expect(existsSync(join(project, "started"))).toBe(false);
});

test("scripts run in the folders of projects alone, and tell the beginning and the end of what they print", async () => {
  const { coderRunScript, qaManageDevServer } = openWindow();
  expect(await coderRunScript({ command: "pwd; echo oops >&2; exit 3", cwd: project })).toMatchObject({
    ok: false, exitCode: 3, stdout: `${project}\n`, stderr: "oops\n",
  });
  // The space in the name must not split the path, and the script runs in the project, not in its
  // own folder.
  write("tools/hello world.js", "console.log('hello', process.cwd())");
  expect((await coderRunScript({ filePath: "tools/hello world.js", cwd: project })).stdout).toBe(`hello ${project}\n`);
  expect((await coderRunScript({ command: "pwd" })).stdout).toBe(`${join(data.path, "scratch")}\n`);
  // The numbers alone make almost 15 million characters, of which fewer than 40,000 may come back.
  // The middle goes, so that the first and the last line both stay.
  const { stdout } = await coderRunScript({ command: "echo first; seq 1 2000000; echo last", cwd: project });
  expect(stdout).toMatch(/^first\n[^]*\[\d+ characters left out\][^]*\nlast\n$/);
  expect(stdout.length).toBeLessThan(40_000);
  // The carriage return goes back to the start of the line, so 20% overwrites 10%, and the colour
  // codes are dropped. The sleep would outlive its shell, so it is ended, and stderr says so.
  expect(await coderRunScript({ command: "printf '10%%\\r\\033[32m20%%\\033[0m\\n'; sleep 9 &", cwd: project })).toMatchObject({
    stdout: "20%\n", stderr: expect.stringContaining("left running in the background was ended"),
  });
  expect((await coderRunScript({ command: "head -c 9000 /dev/urandom" })).stdout).toBe("[binary data]");
  // As Python finds it on Windows.
  for (const [name, value] of Object.entries({ LC_ALL: "C", PYTHONCOERCECLOCALE: "0", PYTHONUTF8: "0" })) vi.stubEnv(name, value);
  // The file itself is plain ASCII, as Python turns the escape into the euro sign. The two Python
  // variables above switch off its own move to UTF-8 in the C locale, so the sign comes out only
  // if the script's environment is set up for it.
  write("tools/price.py", "print('5 \\u20ac')");
  expect((await coderRunScript({ filePath: "tools/price.py", cwd: project })).stdout).toBe("5 €\n");
  vi.unstubAllEnvs();
  // As if the host had been started by npm, whose variables and program folders would otherwise
  // reach the scripts of a project.
  vi.stubEnv("PATH", `/studio/node_modules/.bin:${process.env["PATH"]}`);
  for (const name of ["npm_lifecycle_event", "npm_config_ignore_scripts"]) vi.stubEnv(name, "start");
  expect((await coderRunScript({ command: "env" })).stdout).not.toMatch(/node_modules\/\.bin|npm_/);
  vi.unstubAllEnvs();

  // `start` prints an address too, but ends with 2. That has to count as a failure and not as a
  // server.
  write("web/package.json", JSON.stringify({ scripts: { dev: "node server.js", start: "echo http://localhost:1; exit 2" } }));
  write("web/server.js", "const server = require('http').createServer((_, answer) => answer.end('tea')).listen(0, () => console.log(`http://localhost:${server.address().port}/`));");
  const served = await coderRunScript({ command: "cd web && npm run dev", cwd: project });
  // The command doesn't end by itself, yet it is answered with 0 once its server is found. The
  // server belongs to the folder that the command changed to, not to the one it was called with.
  expect(served).toMatchObject({ ok: true, exitCode: 0, server: { cwd: join(project, "web") } });
  expect(await (await fetch(served.server?.url ?? "")).text()).toBe("tea");
  expect(await coderRunScript({ command: "npm start", cwd: join(project, "web") })).toMatchObject({ ok: false, exitCode: 2 });

  write("api/tea.txt", "oolong");
  const found = await coderRunScript({ command: "cd api && python3 -m http.server 0 2>&1", cwd: project });
  expect(found).toMatchObject({ ok: true, server: { cwd: join(project, "api") } });
  expect(await (await fetch(`${found.server?.url}tea.txt`)).text()).toBe("oolong");
  // A server that a script started is known to `qaManageDevServer` as well, by its folder.
  expect(await qaManageDevServer({ action: "status", cwd: join(project, "api") })).toMatchObject({ running: true, url: found.server?.url });

  // Here the call rejects, whereas `qaManageDevServer` answers the same mistake with `ok: false`.
  await expect(coderRunScript({ command: "pwd", cwd: data.path })).rejects.toThrow("is no folder in a project");
  await expect(coderRunScript({ filePath: "../../daravor.db", cwd: project })).rejects.toThrow("no path inside");
});

// Starts a shell that leaves a looping child in the background, then ends it in one of four ways.
// The child writes its own process id to a file, by which the test follows it beyond the end of
// the script.
test.each(["coderStopScript", "closed window", "end of the host", "end of the script"])("%s: nothing that a script started goes on", async (how) => {
  const window = openWindow();
  // `wait` keeps the script going until something stops it. With the short sleep it ends by itself
  // while the child still loops.
  const waits = how === "end of the script" ? "sleep 0.2" : "wait";
  // With this the child ignores the polite signal, so stopping it takes one that can't be ignored.
  const trap = how === "coderStopScript" ? 'trap "" TERM;' : "";
  const command = `sh -c '${trap} echo $$ > child; while :; do sleep 0.1; done' & ${waits}`;
  const run = window.coderRunScript({ runId: "one", command, cwd: project });
  const child = await vi.waitFor(() => {
    const pid = readFileSync(join(project, "child"), "utf8").trim();
    // The file is there before its text.
    expect(pid).not.toBe("");
    expect(isRunning(pid)).toBe(true);
    return pid;
  });
  if (how === "coderStopScript") expect(await window.coderStopScript({ runId: "one" })).toEqual({ stopped: true });
  if (how === "closed window") window.close();
  if (how === "end of the host") await programs.close();
  // The run has to settle in all four cases; if it hung, the test would time out here.
  await run;
  await vi.waitFor(() => expect(isRunning(child)).toBe(false));
});

test("what a killed host has left running ends with the next start", async () => {
  write("package.json", JSON.stringify({ scripts: { dev: "node server.js" } }));
  write("server.js", `require("node:http").createServer((_, response) => response.end()).listen(0, function () { console.log("port " + this.address().port) })`);
  const { pid, url = "" } = await openWindow().qaManageDevServer({ action: "start", cwd: project });
  // Detached, it leads a group of its own, so it isn't ended along with the server.
  const other = spawn("sleep", ["30"], { detached: true });
  // The host ends without a word, and another program has got the id of one that it had.
  const list = `${readFileSync(join(data.path, "running"), "utf8")}\n${other.pid}-1`;
  // The list goes to a second file, as the first still belongs to the `programs` of this test.
  writeFileSync(join(data.path, "left"), list);
  const next = new RunningPrograms(join(data.path, "left"));
  // The first call ends the server and counts it, but not the other program, although its id is
  // listed. The second finds nothing, so the list is used up by being read.
  expect([await next.takeLeftovers(), await next.takeLeftovers()]).toEqual([1, 0]);
  expect(isRunning(String(pid))).toBe(false);
  await expect(fetch(url)).rejects.toThrow();
  expect(isRunning(String(other.pid))).toBe(true);
  other.kill();
});

test("a development server is started once, found by what it prints, and stopped with all of it", async () => {
  const { qaManageDevServer: manage } = openWindow();
  // With the mark that Windows' editors put before it.
  write("package.json", `\uFEFF${JSON.stringify({ scripts: { dev: "node server.js", broken: "echo no such module; exit 1" } })}`);
  write("server.js", `
    const server = require("node:http").createServer((_, response) => response.end("tea"));
    server.listen(0, "127.0.0.1", () => console.log("Local: \\u001b[1mhttp://127.0.0.1:" + server.address().port + "/\\u001b[0m"));
  `);
  // Both starts are under way at once. The second has to wait for the first and share its server,
  // not start another beside it.
  const [started, again] = await Promise.all([manage({ action: "start", cwd: project }), manage({ action: "start", cwd: project })]);
  expect(started).toMatchObject({ ok: true, running: true, reused: false, url: expect.stringMatching(/^http:\/\/127\.0\.0\.1:\d+\/$/) });
  expect(again).toMatchObject({ ok: true, reused: true, pid: started.pid, url: started.url });
  expect(await (await fetch(started.url ?? "")).text()).toBe("tea");
  expect(await manage({ action: "status", cwd: project })).toMatchObject({ running: true, url: started.url });

  // Other folders can't have its port, and don't take its answer for their own.
  const { port } = new URL(started.url ?? "");
  // This script names the port of the project's server, lives for 0.3 seconds and fails. Something
  // does answer at that port all the while, so an answer alone can't prove that the script's own
  // server is up.
  write("copy/package.json", JSON.stringify({ scripts: { dev: `echo Server on port ${port}; exec sh -c 'sleep 0.3; exit 1'` } }));
  const copy = join(project, "copy");
  expect(await manage({ action: "start", cwd: copy, portHint: Number(port) })).toMatchObject({ ok: false, error: expect.stringContaining("Another program") });
  expect(await manage({ action: "start", cwd: copy })).toMatchObject({ ok: false, error: "The server ended before it answered" });

  write("web/index.html", "<h1>Tea</h1>");
  // There is no package.json in web, so its pages are served as they stand.
  const { url: pages = "" } = await manage({ action: "start", cwd: join(project, "web") });
  // Stopping the project's server also ends the one of the web folder inside it, as the failing
  // fetch of `pages` shows. A second stop is no error, but tells that there was nothing left to
  // stop.
  expect(await manage({ action: "stop", cwd: project })).toMatchObject({ ok: true, pid: started.pid, hasStopped: true });
  expect(await manage({ action: "stop", cwd: project })).toMatchObject({ ok: true, hasStopped: false });
  await expect(fetch(pages)).rejects.toThrow();
  await expect(fetch(started.url ?? "")).rejects.toThrow();
  expect(await manage({ action: "status", cwd: project })).toMatchObject({ ok: true, running: false });

  expect(await manage({ action: "start", scriptName: "broken", cwd: project })).toMatchObject({
    ok: false, error: "The server ended before it answered", recentLogs: expect.arrayContaining(["no such module"]),
  });
  // A script name has to be one from package.json, so this never gets to a shell. The error lists
  // the names that there are.
  expect(await manage({ action: "start", scriptName: "dev; rm x", cwd: project })).toMatchObject({ ok: false, error: expect.stringContaining("It has: dev, broken") });
  expect(await manage({ action: "start", cwd: data.path })).toMatchObject({ ok: false, error: expect.stringContaining("is no folder in a project") });
});

test("plain pages are served as they stand, to this computer alone and without what is hidden", async () => {
  const { qaManageDevServer: manage } = openWindow();
  const site = join(project, "site");
  write("site/index.html", "<h1>Tea</h1>");
  write("site/цены/index.html", "4 $");
  for (const hidden of [".env", "key.pem", "credentials.json", ".git/config"]) write(`site/${hidden}`, "KEY=1");
  const { url = "", ...started } = await manage({ action: "start", cwd: site });
  expect(started).toMatchObject({ ok: true, running: true });
  const get = async (path: string) => (await fetch(new URL(path, url))).text();
  // A folder's address gives its index.html, also when its name has to be encoded in the URL.
  expect([await get(""), await get("цены")]).toEqual(["<h1>Tea</h1>", "4 $"]);
  write("site/new.htm", "Über uns");
  writeFileSync(join(site, "old.html"), Buffer.from('<meta charset="iso-8859-1">Über uns', "latin1"));
  const typeOf = async (path: string) => (await fetch(new URL(path, url))).headers.get("content-type");
  // A charset in the header would win over the one in the page. So it is sent for the page that
  // names none, and left out for the one that declares its own.
  expect([await typeOf("new.htm"), await typeOf("old.html")]).toEqual(["text/html; charset=utf-8", "text/html"]);
  // The slash is encoded because `new URL` would otherwise resolve the two dots before the request
  // is sent. Hidden files and missing ones get the same answer, so it doesn't tell which of them
  // exist.
  for (const path of [".env", "key.pem", "credentials.json", ".git/config", "..%2fpackage.json", "none.html"]) expect(await get(path)).toBe("Not found");
  write("site/index.html", "<h1>Coffee</h1>");
  // Plain pages are read anew for each request, so a changed file needs no new server: the old one
  // is reused and shows the new text.
  expect(await manage({ action: "start", cwd: site })).toMatchObject({ reused: true, url });
  expect(await get("")).toBe("<h1>Coffee</h1>");
  await manage({ action: "stop", cwd: site });
  await expect(fetch(url)).rejects.toThrow();
});

test("a folder's server is taken neither for another script's, nor its plain pages for the program that it has got since", async () => {
  const { qaManageDevServer: manage } = openWindow();
  const start = (scriptName?: string) => manage({ action: "start", cwd: project, scriptName });
  write("index.html", "<h1>Tea</h1>");
  // With no package.json yet, this serves the plain page. Once there is one, the next start has to
  // replace that server by the `dev` script.
  expect(await start()).toMatchObject({ ok: true });
  write("server.js", `
    const server = require("node:http").createServer((_, response) => response.end(process.argv[2]));
    server.listen(0, "127.0.0.1", () => console.log("http://127.0.0.1:" + server.address().port));
  `);
  write("package.json", JSON.stringify({ scripts: { dev: "node server.js app", docs: "node server.js docs" } }));
  const app = await start();
  expect(await (await fetch(app.url ?? "")).text()).toBe("app");
  expect(await start("dev")).toMatchObject({ reused: true, url: app.url });
  // One folder has one server at a time. Another script is refused while `dev` runs, and gets its
  // turn after the stop below.
  expect(await start("docs")).toMatchObject({ ok: false, error: expect.stringContaining(`"npm run dev" runs in this folder already, at ${app.url}`) });
  await manage({ action: "stop", cwd: project });
  expect(await (await fetch((await start("docs")).url ?? "")).text()).toBe("docs");
});

test("a development server that prints no address is found by its port, and begins anew once its code has changed", async () => {
  const { qaManageDevServer: manage } = openWindow();
  const other = createServer().listen(0);
  await once(other, "listening");
  const { port } = other.address() as AddressInfo;
  // Listening on port 0 gets a free port from the system. It has to be given back before the
  // server under test can take it.
  await new Promise((done) => other.close(done));
  const serve = (text: string) => write("server.js", `require("node:http").createServer((_, response) => response.end("${text}")).listen(${port})`);
  write("package.json", JSON.stringify({ scripts: { dev: "node server.js" } }));
  serve("old");
  // The server prints nothing, so its address can't be read from its output. The second call joins
  // the start of the first and adds the port, which is enough to name the URL.
  const [first, named] = await Promise.all([manage({ action: "start", cwd: project }), manage({ action: "start", cwd: project, portHint: port })]);
  expect([first, named]).toMatchObject([{ ok: true }, { ok: true, reused: true, url: `http://localhost:${port}/` }]);
  expect(await manage({ action: "start", cwd: project })).toMatchObject({ reused: true, pid: first.pid });

  serve("new");
  expect(await manage({ action: "status", cwd: project })).toMatchObject({ running: true, isOutdated: true });
  // The changed server.js makes the running program outdated, so this start replaces it. The
  // address is the same as before, though no port is given this time.
  expect(await manage({ action: "start", cwd: project })).toMatchObject({ ok: true, reused: false, url: named.url });
  expect(await (await fetch(named.url ?? "")).text()).toBe("new");
});

test.each([
  ["vite --port 0", false],
  // The second server doesn't see what changes.
  ["node api.js & vite --port 0", true],
])("%s: begins anew after a change is %s", async (dev, isOutdated) => {
  const { qaManageDevServer: manage } = openWindow();
  write("node_modules/.bin/vite", `#!/usr/bin/env node\nrequire("node:http").createServer().listen(0, function () { console.log("port " + this.address().port) })`);
  chmodSync(join(project, "node_modules/.bin/vite"), 0o755);
  write("api.js", "");
  write("package.json", JSON.stringify({ scripts: { dev } }));
  expect(await manage({ action: "start", cwd: project })).toMatchObject({ ok: true });
  // The same change counts differently: vite alone passes it on by itself, but beside `node
  // api.js` the whole script is taken as outdated.
  write("page.js", "new");
  expect(await manage({ action: "status", cwd: project })).toMatchObject({ running: true, isOutdated });
});

test.each([
  ["Port 5173 is in use, trying another one...\n  ➜  Local:   http://localhost:5174/app/", "http://localhost:5174/app/"],
  ["Running on http://0.0.0.0:8000 (Press CTRL+C)", "http://localhost:8000"],
  ["Server listening on port 3000", "http://localhost:3000/"],
  ["[api] Ready on http://localhost:4000\n[web]   ➜  Local:   http://localhost:5173/", "http://localhost:5173/"],
  ["compiled 12 modules in 345 ms", undefined],
])("%s", (output, address) => expect(findServerAddress(output)).toBe(address));

test("no file that an agent writes makes git run a program", async () => {
  const { projectsWriteFile } = projectFileFamily(data)();
  const write = (relativePath: string, content: string) => projectsWriteFile({ projectPath: project, relativePath, content });
  const config = "[core]\nrepositoryformatversion = 0\nbare = false\nworktree = ..\nfsmonitor = \"touch ran; false\"\n";
  // What git takes for a repository, even without a folder of its own.
  for (const [path, content] of Object.entries({ HEAD: "ref: refs/heads/main\n", config, "objects/x": "", "refs/x": "" })) {
    // These names are ordinary ones, so writing them has to work. It is the audit that must not
    // take the folder for a repository.
    expect(await write(path, content)).toMatchObject({ ok: true });
  }
  expect(await openWindow().coderAuditGitDiff({ cwd: project })).toMatchObject({ ok: false });
  // The config names the parent folder as its work tree, so the trap could have left its file
  // there as well.
  expect(existsSync(join(project, "ran")) || existsSync(join(project, "../ran"))).toBe(false);
  // The real .git folder can't be written to, whether it is reached through dots or spelt in
  // capitals.
  for (const path of [".git/config", "docs/../.git/config", "x/.GIT/hooks/pre-commit"]) expect(await write(path, config)).toMatchObject({ ok: false });
});

test("no setting of a repository, or of one in it, makes git run a program", async () => {
  const git = (folder: string, ...args: string[]) =>
    execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.test", "-c", "protocol.file.allow=always", ...args], { cwd: folder, encoding: "utf8" }).trim();
  const ran = join(data.path, "ran");
  const setTrap = (folder: string, ...names: string[]) => {
    // Each trap notes the name of its setting, so a failure tells which one ran. The `cat` passes
    // the input on, as a filter has to.
    for (const name of names) git(folder, "config", name, `sh -c 'echo ${name} >> "${ran}"; cat'`);
  };
  write("part/a.txt", "one\n");
  write("b.txt", "one\n");
  write("c.txt", "one\n");
  const part = join(project, "part");
  // The inner folder comes first, so that it is a repository of its own when the outer one adds
  // it. The traps are set after these commits, or the commits themselves would spring them.
  for (const folder of [part, project]) {
    git(folder, "init", "-q");
    git(folder, "add", ".");
    git(folder, "commit", "-qm", "first");
  }
  // The outer filter has an equals sign in its name for the same reason as the remote further up:
  // `-c` can't address it.
  for (const [folder, filter] of [[part, "part"], [project, "odd=name"]] as const) {
    writeFileSync(join(folder, ".gitattributes"), `* filter=${filter}\n`);
    setTrap(folder, `filter.${filter}.clean`, "core.fsmonitor", "diff.external");
  }
  // As in a partial clone: what is missing comes from the server that the repository names.
  setTrap(project, "remote.origin.uploadpack");
  for (const [name, value] of [["remote.origin.url", data.path], ["remote.origin.promisor", "true"], ["extensions.partialClone", "origin"]] as const) git(project, "config", name, value);
  const missing = git(project, "rev-parse", "HEAD:c.txt");
  // Without this object, a comparison of c.txt makes git ask the promisor remote for it, which
  // would run the uploadpack trap.
  rmSync(join(project, ".git/objects", missing.slice(0, 2), missing.slice(2)), { force: true });
  for (const name of ["part/a.txt", "b.txt", "c.txt"]) write(name, "two\n");

  await openWindow().coderAuditGitDiff({ cwd: project });
  await new CheckpointStore(project).create("now", new Date());
  expect(existsSync(ran) ? readFileSync(ran, "utf8") : "").toBe("");
});

test("in a large project, the last file is found, and looked at for unfinished work", async () => {
  const { coderListRepoFiles, coderAuditGitDiff } = openWindow();
  execFileSync("git", ["init", "-q"], { cwd: project });
  write("a/0.txt", "");
  // Together with the first one this makes 20,100 files, all of them ahead of b/last.ts in the
  // order of names. A limit that cuts the list short would lose the one that matters.
  for (let number = 1; number < 20_100; number += 1) writeFileSync(join(project, `a/${number}.txt`), "");
  write("b/last.ts", "pay(); // TODO\n");
  expect(await coderListRepoFiles({ query: "last" })).toMatchObject({ files: ["b/last.ts"] });
  expect(await coderAuditGitDiff({ cwd: project })).toMatchObject({ passed: false, violationCount: 1 });
});

test("what changed since the last commit is read without touching the repository", async () => {
  const { coderAuditGitDiff, coderListRepoFiles } = openWindow();
  const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.test", ...args], { cwd: project, encoding: "utf8" });
  expect(await coderAuditGitDiff({ cwd: project })).toEqual({ ok: false, error: expect.stringContaining("not a git repository") });
  git("init", "-q");
  write("old.ts", "one\n");
  expect(await coderAuditGitDiff({ cwd: project })).toMatchObject({ filesTouched: expect.arrayContaining(["old.ts"]) });
  git("add", ".");
  git("commit", "-qm", "first");
  write("old.ts", "two\n");
  write("src/new.ts", "three\n");
  write(".env", "KEY=secret\n");
  write("node_modules/x/index.js", "x");
  // Plain git commands may refresh the index while they only read, so its bytes are compared
  // before and after the audit.
  const before = readFileSync(join(project, ".git/index"));
  const changes = await coderAuditGitDiff({ cwd: project });
  // The changed file that git knows comes first, then the new ones. .env is named among them, but
  // its content stays out of the preview.
  expect(changes).toMatchObject({ ok: true, filesTouched: ["old.ts", ".env", "node_modules/x/index.js", "src/new.ts"] });
  expect(changes.ok && changes.diffPreview).toMatch(/-one\n\+two\n[^]*\+three/);
  expect(changes.ok && changes.diffPreview).not.toContain("secret");
  expect(readFileSync(join(project, ".git/index"))).toEqual(before);

  write("new/index.ts", "");
  write("renewal.ts", "");
  // The order is part of the test: first the file whose name begins with the query, then the one
  // that has it further in, then the one where only the folder matches.
  const files = ["src/new.ts", "renewal.ts", "new/index.ts"];
  expect(await coderListRepoFiles({ query: "NEW" })).toMatchObject({ ok: true, cwd: project, files });
  // As programs name it, and in words.
  for (const query of ["./src/new.ts:3:1", " src\\new.ts", `${project}/src/new.ts`, "ts src new"]) expect(await coderListRepoFiles({ query }), query).toMatchObject({ files: ["src/new.ts"] });
  // As some systems store it, and as it is typed.
  write("Menü.md".normalize("NFD"), "");
  // The search treats both forms of the letter as one, but the answer keeps the stored form, which
  // is the one that opens the file.
  expect(await coderListRepoFiles({ query: "menü" })).toMatchObject({ files: ["Menü.md".normalize("NFD")] });
  const all = await coderListRepoFiles({});
  expect(all.ok && all.files).not.toContain("node_modules/x/index.js");

  write("vendor/tea.js", "");
  write("node_modules/mine/index.js", "");
  // Being added to git is what sets this file apart from node_modules/x/index.js, which stays out
  // of the list even with `withKept`.
  git("add", "node_modules/mine");
  symlinkSync("../../elsewhere", join(project, "src/dist"));
  const kept = await coderListRepoFiles({ withKept: true });
  // The link's target is told from the project's folder, not from where the link lies:
  // `../../elsewhere` seen from src is `../elsewhere`. It needn't exist to be listed.
  expect(kept).toMatchObject({ files: expect.arrayContaining(["src/new.ts", "vendor/tea.js", "node_modules/mine/index.js"]), links: { "src/dist": "../elsewhere" } });
  expect(kept.ok && kept.files).not.toContain("node_modules/x/index.js");
});
