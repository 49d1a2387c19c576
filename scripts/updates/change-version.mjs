// Puts another version in place of this one while the studio is closed, and takes that back. It uses nothing but Node itself:
// the packages may change as well. What `change` holds stands in host/updates/version-change.ts.
import { execFileSync } from "node:child_process";
import { constants, copyFileSync, cpSync, existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { devNull, homedir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";

/** While it is there, the new version hasn't started so far. */
const noteName = "change.json";
/** By then the new version has started, or the old one is back. */
const longestChangeMs = 15 * 60_000;
const builtFiles = ["dist/page/index.html", "dist/host/main.js"];

export function putInPlace(change) {
  const { root, place, folders, files, removed, commits } = change;
  const [next, before] = [join(place, "next"), join(place, "before")];
  if (commits && git(root, "status", "--porcelain", "--untracked-files=no")) throw new Error("the studio's folder has changes of your own");
  remove(before);
  for (const file of [...files, ...removed]) if (isThere(join(root, file))) copyFile(join(root, file), join(before, "files", file));
  // A new version may change it so that the old one can't read it any more.
  for (const file of databaseFiles(change)) copyFile(file, join(before, "data", basename(file)));
  writeFileSync(join(place, `${noteName}.new`), JSON.stringify({ ...change, launcher: process.pid }));
  renameSync(join(place, `${noteName}.new`), join(place, noteName));

  for (const file of files) replaceFile(join(next, file), join(root, file));
  for (const file of removed) remove(join(root, file));
  for (const folder of folders) {
    move(join(root, folder), join(before, folder));
    move(join(next, folder), join(root, folder));
  }
  if (commits) setCommit(root, commits.from, commits.to);
  markAsBuilt(root);
}

/** Also after a kill in the middle, and more than once. */
export function takeBack(change) {
  const { root, place, folders, files, removed, commits } = change;
  const before = join(place, "before");
  for (const folder of folders) {
    if (!existsSync(join(before, folder))) continue;
    remove(join(root, folder));
    move(join(before, folder), join(root, folder));
  }
  for (const file of [...files, ...removed]) {
    const kept = join(before, "files", file);
    if (isThere(kept)) replaceFile(kept, join(root, file));
    else remove(join(root, file));
  }
  const data = join(before, "data");
  if (existsSync(data)) {
    for (const file of databaseFiles(change)) if (!existsSync(join(data, basename(file)))) remove(file);
    for (const name of readdirSync(data)) replaceFile(join(data, name), join(dirname(change.database), name));
    // What the owner writes from now on is newer.
    renameSync(data, `${data}.done`);
  }
  if (commits) setCommit(root, commits.to, commits.from);
  markAsBuilt(root);
  forget(change);
}

/** The new version has started: nothing of the old one is needed any more. */
export function forget({ place }) {
  remove(join(place, noteName));
  remove(place);
}

/** Of a change that a kill or a power cut has broken off. Throws while another start is at it. */
export function takeBackUnfinished(root) {
  const dataFolder = resolve(process.env.DARAVOR_HOME || join(homedir(), ".daravor"));
  const note = join(dataFolder, "update", noteName);
  if (!existsSync(note)) return;
  const change = JSON.parse(readFileSync(note, "utf8"));
  if (change.root !== root) return;
  if (isRunning(change.launcher) && Date.now() - statSync(note).mtimeMs < longestChangeMs) throw new Error("The studio is just changing to its new version. It opens by itself.");
  console.log("The last update was broken off. Going back to the version before…");
  takeBack(change);
}

function isRunning(pid) {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

function databaseFiles({ database }) {
  const folder = dirname(database);
  const names = readdirSync(folder).filter((name) => name.startsWith(basename(database)));
  return names.map((name) => join(folder, name)).filter((file) => lstatSync(file).isFile());
}

/** The files stand there already. */
function setCommit(root, from, to) {
  git(root, "read-tree", to);
  if (git(root, "rev-parse", "HEAD") === from) git(root, "update-ref", "-m", "Update of the studio", "HEAD", to, from);
  try {
    git(root, "update-index", "-q", "--refresh");
  } catch {
    // It ends so where a file was changed since.
  }
}

/** Without the owner's hooks, which are for his own work. */
function git(root, ...args) {
  return execFileSync("git", ["-c", `core.hooksPath=${devNull}`, ...args], { cwd: root, encoding: "utf8", stdio: ["ignore", "pipe", "pipe"], windowsHide: true }).trim();
}

/** Else the next start would build it all once more. */
function markAsBuilt(root) {
  const now = new Date();
  for (const file of builtFiles) if (existsSync(join(root, file))) utimesSync(join(root, file), now, now);
}

function isThere(path) {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}

function remove(path) {
  rmSync(path, { recursive: true, force: true, maxRetries: 5 });
}

function copyFile(from, to) {
  mkdirSync(dirname(to), { recursive: true });
  if (lstatSync(from).isSymbolicLink()) cpSync(from, to, { verbatimSymlinks: true, force: true });
  else copyFileSync(from, to, constants.COPYFILE_FICLONE);
}

/** At no moment it is missing or half written. */
function replaceFile(from, to) {
  const beside = `${to}.new`;
  remove(beside);
  copyFile(from, beside);
  renameSync(beside, to);
}

/** A folder, as a whole. The other place may lie on another disk. */
function move(from, to) {
  if (!existsSync(from)) return;
  mkdirSync(dirname(to), { recursive: true });
  try {
    renameSync(from, to);
  } catch (error) {
    if (error.code !== "EXDEV") throw error;
    remove(`${to}.new`);
    cpSync(from, `${to}.new`, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true });
    renameSync(`${to}.new`, to);
    renameSync(from, `${from}.gone`);
    remove(`${from}.gone`);
  }
}
