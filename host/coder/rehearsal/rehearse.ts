import { existsSync } from "node:fs";
import { mkdir, mkdtemp, realpath, rm, stat, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, relative, sep } from "node:path";
import { rehearsedPrograms } from "#common/guards/programs/known-programs.ts";
import type { Rehearsal } from "#common/operations/coder-operations.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { findSystemProgram } from "../../programs/find-program.ts";
import type { RunningPrograms } from "../../programs/running-programs.ts";
import { listRepoFiles, listWithKept } from "../repo-files.ts";
import { copyProject } from "./copy-project.ts";
import { begun, findFence } from "./fence.ts";
import { changeOf } from "./tried-changes.ts";

/** Somebody waits for it. */
const longestRunMs = 4000;
const [mostFiles, mostBytes] = [3000, 100_000_000];
const mostChanges = 40;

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
    const { folder: copy, beforeOf, goneFolders } = await copyProject(project, { files, links }, place);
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
      changeOf(file, beforeOf(file), (await isCopied(file)) ? join(copy, file) : join(place, "nowhere"), sqlite)
    )));
    const gone = goneFolders().map((name) => ({ path: `${name}/`, became: "gone" as const }));
    return { changes: [...gone, ...changes.filter((change) => change !== null)], more: Math.max(0, other.length - mostChanges) };
  } finally {
    await rm(place, { recursive: true, force: true }).catch(() => {});
  }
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
