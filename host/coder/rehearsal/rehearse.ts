import { existsSync } from "node:fs";
import { copyFile, mkdir, mkdtemp, readdir, readFile, realpath, rm, stat, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative, sep } from "node:path";
import { rehearsedPrograms } from "#common/guards/programs/known-programs.ts";
import type { Rehearsal } from "#common/operations/coder-operations.ts";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { findSystemProgram } from "../../programs/find-program.ts";
import type { RunningPrograms } from "../../programs/running-programs.ts";
import { copyFiles } from "../copy-files.ts";
import { listRepoFiles, listWithKept, madeFolders } from "../repo-files.ts";
import { begun, findFence } from "./fence.ts";
import { changeOf } from "./tried-changes.ts";

/** Somebody waits for it. */
const longestRunMs = 4000;
const [mostFiles, mostBytes] = [3000, 100_000_000];
const mostChanges = 40;
const mark = "left-out";

/**
 * Runs a command in a copy of the project, where it finds only programs that handle files, and tells what it changes there. Nobody has looked at it yet, so
 * it runs behind a fence, whatever its words say. Null where the computer has none, the project is too large, or the command doesn't end in time.
 */
export async function rehearse(command: string, folder: string, project: string, programs: RunningPrograms): Promise<Rehearsal | null> {
  const fence = await findFence();
  if (!fence) return null;
  const { files, links } = await listWithKept(project);
  const sizes = await Promise.all(files.map((file) => stat(join(project, file)).then(({ size }) => size, () => 0)));
  if (files.length > mostFiles || sizes.reduce((sum, size) => sum + size, 0) > mostBytes) return null;
  const place = await realpath(await mkdtemp(join(tmpdir(), "studio-rehearsal-")));
  try {
    const copy = join(place, "project");
    await copyFiles(project, files, copy);
    await Promise.all(Object.entries(links).map(([path, target]) => copyLink(project, path, target, copy)));
    const covered = await coverKeys(files, links, copy, join(place, "covered"));
    const leftOut = await markLeftOut(project, copy);
    const copied = await timesOf(copy, files);
    const isProject = new RegExp(`${escapePattern(project)}(?![\\w.-])`, "g");
    const path = await findPrograms(join(place, "programs"));
    const { program, args } = fence({ command: command.replace(isProject, () => copy), cwd: join(copy, relative(project, folder)), place, path });
    if (!(await run(program, args, place, programs))) return null;
    const now = await timesOf(copy, [...new Set([...files, ...Object.keys(links), ...(await listRepoFiles(copy))])]);
    const other = [...now].filter(([file, time]) => time !== (copied.get(file) ?? "")).map(([file]) => file).filter((file) => files.includes(file) || now.get(file) !== "");
    const sqlite = findSystemProgram("sqlite3");
    // A link may lead elsewhere by now.
    const isCopied = (file: string) => realpath(join(copy, file)).then((path) => path.startsWith(copy + sep), () => false);
    const changes = await Promise.all(other.slice(0, mostChanges).map(async (file) => (
      changeOf(file, join(covered.has(file) ? join(place, "covered") : project, file), (await isCopied(file)) ? join(copy, file) : join(place, "nowhere"), sqlite)
    )));
    const gone = leftOut.filter((name) => !existsSync(join(copy, name, mark))).map((name) => ({ path: `${name}/`, became: "gone" as const }));
    return { changes: [...gone, ...changes.filter((change) => change !== null)], more: Math.max(0, other.length - mostChanges) };
  } finally {
    await rm(place, { recursive: true, force: true }).catch(() => {});
  }
}

/** Git's own folder, packages and what tools have built aren't copied, but whether they go is seen. */
async function markLeftOut(project: string, copy: string): Promise<string[]> {
  const names = (await readdir(project)).filter((name) => madeFolders.has(name));
  await Promise.all(names.map(async (name) => {
    await mkdir(join(copy, name), { recursive: true });
    await writeFile(join(copy, name, mark), "");
  }));
  return names;
}

const mayHoldKeys = /(?:^|\/)(?:id_\w+|[^/]+\.(?:pem|key|env)|\.[^/]+)$/;
/** Such as "/home/ana/.ssh/id_rsa" */
const hiddenPlace = /(?:^|\/)\.[^./]/;

/** Whoever judges the command reads what it writes, and no key is to stand there. Gives back the files that have one; `folder` gets them as they are in the copy then. */
async function coverKeys(files: readonly string[], links: Readonly<Record<string, string>>, copy: string, folder: string): Promise<Set<string>> {
  const outside = Object.keys(links).filter((path) => leadsOut(links[path] ?? ""));
  const covered = await Promise.all([...files.filter((file) => mayHoldKeys.test(file)), ...outside].map(async (file) => {
    const text = await readFile(join(copy, file), "utf8").catch(() => "");
    const isKey = holdsOnlySecrets(links[file] ?? file, text) || (links[file] !== undefined && hiddenPlace.test(links[file]));
    const shown = isKey ? "•••\n" : isEnvFile(file) ? hideEnvSecrets(text) : text;
    if (shown === text) return [];
    await mkdir(dirname(join(folder, file)), { recursive: true });
    await Promise.all([copy, folder].map((place) => writeFile(join(place, file), shown)));
    return [file];
  }));
  return new Set(covered.flat());
}

function leadsOut(target: string): boolean {
  return target.startsWith("..") || target.startsWith("/");
}

/** One that leads out of the project becomes a file: nothing may be written through it. */
async function copyLink(project: string, path: string, target: string, copy: string): Promise<void> {
  await mkdir(dirname(join(copy, path)), { recursive: true });
  // Reading a pipe might never end.
  const found = await stat(join(project, path)).catch(() => null);
  if (leadsOut(target) && !(found?.isFile() && found.size < mostBytes)) return;
  await (leadsOut(target) ? copyFile(join(project, path), join(copy, path)) : symlink(relative(dirname(path), target) || ".", join(copy, path))).catch(() => {});
}

/** "" for a file that isn't there. */
async function timesOf(folder: string, files: readonly string[]): Promise<Map<string, string>> {
  const times = await Promise.all(files.map((file) => stat(join(folder, file)).then(({ ctimeMs, size, ino }) => [ctimeMs, size, ino].join(), () => "")));
  return new Map(files.map((file, place) => [file, times[place] ?? ""]));
}

/** A folder that holds nothing else, in place of the computer's own path. */
async function findPrograms(folder: string): Promise<string> {
  await mkdir(folder);
  await Promise.all(rehearsedPrograms.map(async (name) => {
    const program = findSystemProgram(name);
    if (!program) return;
    // So it starts nothing, and reaches no other file.
    if (name === "sqlite3") return writeFile(join(folder, name), `#!/bin/sh\nexec '${program}' -safe "$@"\n`, { mode: 0o700 });
    // Behind the fence, a name that leads on to another one may lead nowhere.
    await symlink(await realpath(program), join(folder, name));
  }));
  return folder;
}

/** Whether it has run to its end. */
async function run(program: string, args: readonly string[], place: string, programs: RunningPrograms): Promise<boolean> {
  const group = programs.start(program, args, { cwd: place, onOutput: () => {} });
  const limit = setTimeout(() => void group.end(), longestRunMs);
  const exitCode = await group.ended.finally(() => clearTimeout(limit));
  return exitCode !== null && existsSync(join(place, begun));
}
