/*
 * Takes updates through their whole course with git repositories, a local site with signed builds
 * and the launcher script in a process of its own. Each test gets a temporary folder, with the
 * owner's data in "home" and the installation, where it needs one, in "studio". StudioUpdates has
 * a mocked launcher that only records the change. runWith then gives that change to the launcher
 * script, and the log and the files show what came of it.
 */
import { spawn, spawnSync } from "node:child_process";
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { once } from "node:events";
import { chmodSync, cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { zipSync } from "fflate";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { manifestPath } from "#common/fleet/release-manifest.ts";
import { updatePath } from "#common/operations/update-operations.ts";
import { DoorForTests } from "../../tests/world/studio-door.ts";
import { runGit } from "../coder/run-git.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { commitsOf } from "./sources/checkout.ts";
import { findPublisher } from "./publish-release.ts";
import { Preparation } from "./sources/preparation.ts";
import { releasesOf } from "./sources/released-build.ts";
import type { VersionSource } from "./sources/version-source.ts";
import { StudioUpdates } from "./studio-updates.ts";
import { updateFamily, updateRoute } from "./update-family.ts";
import type { VersionChange } from "./version-change.ts";

/**
 * Resolved against the working directory, so the tests have to start in the folder that holds
 * "scripts".
 */
const launcher = resolve("scripts/updates/run-studio.mjs");

/** A studio that notes its start, and asks to be replaced where a change waits for it. The broken one spoils the data first. */
const program = (version: string) => `
  import { appendFileSync, existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
  const home = process.env.DARAVOR_HOME;
  process.on("message", (message) => {
    if (message === "end") process.exit();
    appendFileSync(home + "/log", message.notice + "\\n");
  });
  if (${JSON.stringify(version)} === "broken") {
    writeFileSync(home + "/studio.db", "newer data");
    process.exit(1);
  }
  appendFileSync(home + "/log", ${JSON.stringify(`${version} runs`)} + "\\n");
  process.send("ready");
  if (existsSync(home + "/change")) {
    process.send({ change: JSON.parse(readFileSync(home + "/change", "utf8")) });
    renameSync(home + "/change", home + "/changed");
  }
`;

let folder: string;
let programs: RunningPrograms;
const inFolder = (path: string) => join(folder, path);
const read = (path: string) => readFileSync(inFolder(path), "utf8");

/**
 * The parent folders are made first: for "origin/src/old.txt", that is "origin/src".
 */
function write(path: string, text: string): void {
  mkdirSync(join(inFolder(path), ".."), { recursive: true });
  writeFileSync(inFolder(path), text);
}

async function commit(repository: string, message: string): Promise<string> {
  // Name and address come with each call, so a commit works where git has none configured.
  const git = (...args: string[]) => runGit(inFolder(repository), ["-c", "user.name=Ana", "-c", "user.email=ana@tea.test", ...args]);
  await git("add", "--all");
  await git("commit", "--quiet", "--message", message);
  return (await git("rev-parse", "HEAD")).trim();
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "updates-"));
  programs = new RunningPrograms(inFolder("running"));
  write("home/studio.db", "the owner's data");
});
afterEach(async () => {
  // The programs end before their folder is removed, as they may still be using it.
  await programs.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * isAtWork reads state anew at each call, so a test can begin or end the work while a restart is
 * waiting.
 */
function updatesFrom(findPublished: VersionSource, version = "one") {
  const changeVersion = vi.fn<(change: VersionChange) => void>();
  const tell = vi.fn<(notice: string) => void>();
  const state = { isAtWork: false };
  const options = { root: inFolder("studio"), dataFolder: inFolder("home"), version, findPublished, launcher: { changeVersion }, tell, isAtWork: () => state.isAtWork };
  return { updates: new StudioUpdates(options), changeVersion, tell, state };
}

/** Runs the studio with the change waiting for it, until its log holds the words. */
async function runWith(change: VersionChange | undefined, words: string): Promise<string> {
  // The first program to start sends this to the launcher and renames the file, so the version
  // that starts after it doesn't ask for the same change again.
  write("home/change", JSON.stringify(change));
  write("start.mjs", `import { runStudio } from ${JSON.stringify(launcher)}; process.exit(await runStudio(${JSON.stringify(inFolder("studio"))}, []));`);
  const running = spawn(process.execPath, [inFolder("start.mjs")], { env: { ...process.env, DARAVOR_HOME: inFolder("home") }, stdio: "ignore" });
  // The log doesn't exist before the first start, and read throws until then, which waitFor takes
  // as a reason to try again. A second call in the same test goes on with the same log, so its
  // words must be ones that aren't there yet.
  await vi.waitFor(() => expect(read("home/log")).toContain(words), 20_000);
  // The old version goes once the new one has started.
  if (words.includes("runs")) await vi.waitFor(() => expect(existsSync(inFolder("home/update"))).toBe(false), 20_000);
  const ended = once(running, "exit");
  // Without this the launcher would go on running, and the folder couldn't be cleared away behind
  // it.
  running.kill("SIGTERM");
  await ended;
  return read("home/log");
}

/**
 * Makes the server's repository in "origin" and a clone of it in "studio", which is already built
 * and has a node_modules folder.
 */
async function makeCheckout(): Promise<VersionSource> {
  write("origin/package.json", JSON.stringify({ version: "2.0.0", type: "module" }));
  write("origin/package-lock.json", "{}");
  // Both folders exist in the studio without being tracked, so git status can still come out empty
  // there.
  write("origin/.gitignore", "dist/\nnode_modules\n");
  write("origin/src/old.txt", "old");
  write("origin/src/program.js", program("one"));
  // Building is a mere copy, so the program that runs shows which source it was built from.
  write("origin/scripts/build.mjs", `import { cpSync } from "node:fs"; cpSync("src/program.js", "dist/host/main.js");`);
  await runGit(inFolder("origin"), ["init", "--quiet", "--initial-branch=main"]);
  await commit("origin", "First");
  mkdirSync(inFolder("studio"));
  // Git accepts only the transports that this variable lists, and a clone from a folder needs
  // "file".
  await runGit(inFolder("studio"), ["clone", "--quiet", inFolder("origin"), "."], { env: { GIT_ALLOW_PROTOCOL: "file" } });
  mkdirSync(inFolder("studio/node_modules"));
  cpSync(inFolder("studio/src/program.js"), inFolder("studio/dist/host/main.js"));
  return commitsOf(inFolder("studio"), new Preparation(inFolder("studio"), programs));
}

const headOf = async (repository: string) => (await runGit(inFolder(repository), ["rev-parse", "HEAD"])).trim();
const statusOf = (repository: string) => runGit(inFolder(repository), ["status", "--porcelain"]);

it("brings a checkout to its server's version, and back when that doesn't start", async () => {
  const { updates, changeVersion } = updatesFrom(await makeCheckout());
  expect(await updates.update()).toEqual({ ok: true, message: "This is the newest version." });

  // One file changes, one is new and one goes, so the change has to deal with all three kinds.
  write("origin/src/program.js", program("two"));
  write("origin/src/new.txt", "new");
  rmSync(inFolder("origin/src/old.txt"));
  const second = await commit("origin", "Second");
  expect(await updates.check()).toMatchObject({ githubUpdateAvailable: true, githubReleaseName: "1 newer change", githubNotes: "Second", problem: "" });
  expect(await updates.update()).toMatchObject({ ok: true });
  // update answers before #restart has slept its 500 ms, so the launcher's call has to be waited
  // for.
  await vi.waitFor(() => expect(changeVersion).toHaveBeenCalled());
  expect(await runWith(changeVersion.mock.lastCall?.[0], "two runs")).toBe("one runs\ntwo runs\n");
  // An empty status together with the new head means that the files, the index and the branch all
  // arrived at the second commit.
  expect([await headOf("studio"), await statusOf("studio"), read("studio/src/new.txt"), existsSync(inFolder("studio/src/old.txt"))]).toEqual([second, "", "new", false]);

  write("origin/src/program.js", program("broken"));
  write("origin/src/newest.txt", "newest");
  await commit("origin", "Third");
  // The first StudioUpdates still holds its finished run and would repeat that message without
  // preparing anything, so the third version needs a new one.
  const next = updatesFrom(commitsOf(inFolder("studio"), new Preparation(inFolder("studio"), programs)));
  await next.updates.update();
  await vi.waitFor(() => expect(next.changeVersion).toHaveBeenCalled());
  const log = await runWith(next.changeVersion.mock.lastCall?.[0], "can't be used");
  // The two lines of the first run are cut off. Then version two starts and hands over the change,
  // the broken one exits before it logs anything, version two starts again and gets the notice.
  // The last entry comes from the final line break.
  expect(log.split("\n").slice(2)).toEqual(["two runs", "two runs", expect.stringContaining("it doesn't start"), ""]);
  // The broken version has overwritten the database with "newer data", so the owner's text shows
  // that it was brought back too.
  expect([await headOf("studio"), await statusOf("studio"), existsSync(inFolder("studio/src/newest.txt")), read("home/studio.db")]).toEqual([second, "", false, "the owner's data"]);
});

it("brings the old version back with the next start when a kill comes in between, and that once", async () => {
  const { updates, changeVersion } = updatesFrom(await makeCheckout());
  const first = await headOf("studio");
  write("origin/src/program.js", program("two"));
  await commit("origin", "Second");
  await updates.update();
  await vi.waitFor(() => expect(changeVersion).toHaveBeenCalled());
  // Each piece of work has a process of its own, because the first one kills the process that it
  // runs in.
  const run = (work: string) => {
    write("work.mjs", `import { putInPlace, takeBackUnfinished } from ${JSON.stringify(resolve("scripts/updates/change-version.mjs"))}; ${work}`);
    spawnSync(process.execPath, [inFolder("work.mjs")], { env: { ...process.env, DARAVOR_HOME: inFolder("home") }, stdio: "inherit" });
  };
  // The kill comes when the files are in place but no new version has started, so nothing has
  // confirmed the change.
  run(`putInPlace(${JSON.stringify(changeVersion.mock.lastCall?.[0])}); process.kill(process.pid, "SIGKILL");`);
  expect(read("studio/dist/host/main.js")).toContain("two runs");
  // This is what the new version could have written before the kill, and going back has to undo
  // it.
  write("home/studio.db", "newer data");
  const goBack = `takeBackUnfinished(${JSON.stringify(inFolder("studio"))});`;
  run(goBack);
  expect([await headOf("studio"), await statusOf("studio"), read("studio/dist/host/main.js"), read("home/studio.db")]).toEqual([first, "", program("one"), "the owner's data"]);
  // Once the old version is back, nothing is unfinished any more. If the second call restored the
  // database again, it would destroy what was written since.
  write("home/studio.db", "what he writes next");
  run(goBack);
  expect(read("home/studio.db")).toBe("what he writes next");
});

it("never changes what the owner has changed himself, and waits for his chats", async () => {
  const { updates, changeVersion, tell, state } = updatesFrom(await makeCheckout());
  write("origin/src/new.txt", "new");
  await commit("origin", "Second");
  write("studio/notes.txt", "His own notes.");
  write("studio/src/old.txt", "His own change.");
  // The second commit doesn't touch old.txt, yet a change to a tracked file is enough to stop the
  // update. The untracked notes.txt isn't named.
  expect(await updates.update()).toEqual({ ok: false, message: "You have changed src/old.txt in the studio's folder. Commit or undo that first." });

  // With its committed content back, the file no longer counts as changed.
  write("studio/src/old.txt", "old");
  state.isAtWork = true;
  expect(await updates.order("Laptop")).toMatchObject({ ok: true, message: expect.stringContaining("as soon as no chat is at work") });
  // Waiting for the built program makes sure that the first look for obstacles is over before the
  // file changes again.
  await vi.waitFor(() => expect(existsSync(inFolder("home/update/next/dist/host/main.js"))).toBe(true));
  write("studio/src/old.txt", "His next change.");
  state.isAtWork = false;
  // It doesn't matter whether the end of #prepare or #restart notices the change, as both reach
  // tell. #restart looks only every two seconds while a chat is at work, hence the longer wait.
  await vi.waitFor(() => expect(tell).toHaveBeenCalledWith(expect.stringContaining("You have changed src/old.txt")), 10_000);
  expect(changeVersion).not.toHaveBeenCalled();

  // Now nothing is left uncommitted, but the branch has a commit that the server lacks, so it
  // can't simply go forward.
  await commit("studio", "His own commit");
  expect(await updates.update()).toMatchObject({ ok: false, message: expect.stringContaining("commits of your own") });
});

it("runs a build from the maker's site only when it is the one that he has signed", async () => {
  // An installation without a repository: only the files of a build, at version 1.0.0.
  for (const [path, text] of [["package.json", `{"version":"1.0.0","type":"module"}`], ["package-lock.json", "{}"], ["dist/host/main.js", program("one")]] as const) write(`studio/${path}`, text);
  mkdirSync(inFolder("studio/node_modules"));
  const { publicKey, privateKey } = generateKeyPairSync("ed25519");
  const bytes = (text: string) => Buffer.from(text);
  const packed = zipSync({
    "package.json": bytes(`{"version":"2.0.0","type":"module"}`), "package-lock.json": bytes("{}"), "README.md": bytes("Read me"),
    "scripts/updates/bring-packages.mjs": bytes(""), "dist/host/main.js": bytes(program("two")),
  });
  const sha256 = createHash("sha256").update(packed).digest("hex");
  // The text comes from the same script folder as the launcher, and it binds the version and the
  // checksum together, so a signature fits only one pair of them.
  const { signedText } = (await import(resolve("scripts/updates/signed-text.mjs"))) as { signedText(version: string, sha256: string): string };
  // Ed25519 does its own hashing, which is why sign gets null for the algorithm.
  const signatureOf = (version: string) => sign(null, Buffer.from(signedText(version, sha256)), privateKey).toString("base64");
  // The site reads both variables at each request, so assigning to them changes what it serves
  // next.
  let sent = packed;
  let manifest: object = {};
  const site: Server = createServer((request, response) => {
    response.end(request.url?.startsWith(manifestPath) ? JSON.stringify(manifest) : sent);
  }).listen(0, "127.0.0.1");
  await once(site, "listening");
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  const key = publicKey.export({ format: "der", type: "spki" }).toString("base64");
  const { updates, changeVersion } = updatesFrom(releasesOf({ address, publicKey: key }, "1.0.0", new Preparation(inFolder("studio"), programs)));
  const publish = (version: string, signature: string) => (manifest = { version, studio: { url: "/download/studio.zip", sha256, signature } });

  publish("1.0.0", signatureOf("1.0.0"));
  expect(await updates.update()).toEqual({ ok: true, message: "This is the newest version." });
  // The build is the same, but the signature was made for 2.0.0, so it must not pass for 3.0.0.
  publish("3.0.0", signatureOf("2.0.0"));
  expect(await updates.update()).toEqual({ ok: false, message: "The maker's site has no signed build of it for this computer." });
  publish("2.0.0", signatureOf("2.0.0"));
  // Version and signature fit now, but the bytes that arrive don't have the signed checksum.
  sent = zipSync({ "package.json": bytes("{}") });
  expect(await updates.update()).toEqual({ ok: false, message: "What came from the maker's site isn't what he has published. It was deleted." });
  // The other archive holds a package.json, so its absence shows that nothing of it was left
  // unpacked.
  expect(existsSync(inFolder("home/update/next/package.json"))).toBe(false);

  sent = packed;
  // The refusals before this have left no run behind, so the same StudioUpdates can prepare anew.
  expect(await updates.update()).toMatchObject({ ok: true });
  await vi.waitFor(() => expect(changeVersion).toHaveBeenCalled());
  // The launcher has to manage with what was prepared, as the site is gone by now.
  site.close();
  await runWith(changeVersion.mock.lastCall?.[0], "two runs");
  expect([read("studio/README.md"), JSON.parse(read("studio/package.json"))]).toEqual(["Read me", { version: "2.0.0", type: "module" }]);
});

it("publishes what has been packed, and only where the maker's key is", async () => {
  write("studio/src/program.js", "");
  // This packer takes the target folder as its first argument and writes the second one into the
  // archive.
  write("studio/scripts/pack-release.mjs", `import { mkdirSync, writeFileSync } from "node:fs"; mkdirSync(process.argv[2]); writeFileSync(process.argv[2] + "/studio-2.0.0.zip", process.argv[3]);`);
  // Writes each argument on its own line into a file beside itself, "bin/gh.log", and publishes
  // nothing.
  write("bin/gh", `#!/bin/sh\nprintf '%s\\n' "$@" > "$0.log"\n`);
  chmodSync(inFolder("bin/gh"), 0o755);
  // With only this folder on the path, a gh that is installed on the machine can't be found by its
  // name.
  vi.stubEnv("PATH", inFolder("bin"));
  const options = { root: inFolder("studio"), dataFolder: inFolder("home"), repository: "quendrel/studio", programs };
  expect(findPublisher(options)).toBeNull();
  // No such file is ever written. That the variable is set makes the difference here.
  vi.stubEnv("DARAVOR_RELEASE_KEY", inFolder("key.pem"));
  expect(await findPublisher(options)?.("v2.0.0", "New")).toEqual({ ok: true, message: "Published release to GitHub (quendrel/studio)!" });
  // The "--" ends the options, so a tag that begins with a dash would still be read as a tag.
  expect(read("bin/gh.log").trim().split("\n")).toEqual([
    "release", "create", "--repo=quendrel/studio", "--title=v2.0.0", "--notes=New", "--", "v2.0.0", inFolder("home/release/studio-2.0.0.zip"),
  ]);
  vi.unstubAllEnvs();
});

it("takes orders from devices that the owner has let in, and from nobody else", async () => {
  // Nothing is newer here, so an order that gets through is answered without any preparation, and
  // its message proves that it arrived.
  const { updates } = updatesFrom(async () => ({ version: "2", name: "", publishedAt: "", notes: "", isNewer: false, findObstacle: async () => "", prepare: async () => ({ folders: [], files: [], removed: [] }) }));
  const tower = new DoorForTests("Tower", [updateRoute(updates)]);
  const { token, studio } = await tower.pair("Laptop");
  // Without a token, the door turns the request away before the route sees it.
  expect((await tower.ask(updatePath, { body: {} })).status).toBe(401);
  const device = { id: studio.deviceId, name: "Tower", os: "linux", appVersion: "1", buildTimestamp: 0, ip: "", endpoint: `http://${tower.host}`, isThisDevice: false, status: "online" } as const;
  // Without updates of its own, the family registers nothing on the window, so an empty object
  // will do for one.
  const laptop = (known: string) => updateFamily({ updates: null, publishRelease: null, fleetIdentity: { listPeers: async () => [{ device, token: known }] } })({} as never);
  const order = { endpoint: device.endpoint, deviceName: "Tower" };
  expect(await laptop(token).fleetPushUpdateDevice?.(order)).toEqual({ ok: true, message: "It has the newest version already." });
  // The tower doesn't know this token, so the check before the order fails and the answer is null.
  expect(await laptop("a".repeat(64)).fleetPushUpdateDevice?.(order)).toBeNull();
  await tower.close();
});
