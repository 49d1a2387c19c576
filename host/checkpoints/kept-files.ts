import { accessSync, constants, lstatSync, type Stats } from "node:fs";
import { dirname, join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { isEnvFile } from "#common/projects/env-files.ts";
import { madeFolders } from "../coder/repo-files.ts";
import { namesIn, runGit } from "../coder/run-git.ts";

const largestNewFile = 50_000_000;
/** What the repository itself holds only encrypted, or not at all because it is large. */
const keptByOthers = ["git-crypt", "crypt", "lfs"].map((filter) => `:(exclude,attr:filter=${filter})`);

export interface KeptFiles {
  names: string[];
  /** Too large to keep. That they are missing in a checkpoint doesn't say that they came later. */
  leftOut: string[];
  /** Which nobody else on this computer may read. */
  ownersOnly: string[];
}

/** Secrets, and what the studio keeps in a project. No checkpoint holds them, and no rewind touches them. */
export function isKeptOut(path: string): boolean {
  return isEnvFile(path) || path.split("/").includes(".daravor");
}

/** The files of a folder that a checkpoint holds. Those that another checkpoint holds are among them in any case. */
export async function findKeptFiles(folder: string, heldElsewhere: readonly string[] = []): Promise<KeptFiles> {
  const list = (...args: string[]) => runGit(folder, ["ls-files", "-z", ...args, "--", ".", ...keptByOthers], { needsNoFilters: true }).then(namesIn);
  const [known, others] = await Promise.all([list(), list("--others", "--exclude-standard")]);
  const inAnyCase = new Set([...known, ...heldElsewhere]);
  const own = others.filter((name) => !name.split("/").some((part) => madeFolders.has(part)));
  // A name that is no UTF-8 can't be told to git again.
  const all = [...new Set([...inAnyCase, ...own])].filter((name) => !isKeptOut(name) && !name.includes("\uFFFD"));

  const kept: KeptFiles = { names: [], leftOut: [], ownersOnly: [] };
  for (const [name, { size, mode }] of await readableFiles(folder, all)) {
    const isLarge = size > largestNewFile && !inAnyCase.has(name);
    kept[isLarge ? "leftOut" : "names"].push(name);
    if (!isLarge && (mode & 0o044) === 0) kept.ownersOnly.push(name);
  }
  return kept;
}

/** The names at which a new file would take the place of something else. */
export function takenNames(folder: string, names: readonly string[]): string[] {
  const isReal = realFolders(folder);
  return names.filter((name) => isReal(dirname(name)) === false || look(join(folder, name)));
}

async function readableFiles(folder: string, names: readonly string[]): Promise<[string, Stats][]> {
  const isReal = realFolders(folder);
  const files: [string, Stats][] = [];
  for (const [index, name] of names.entries()) {
    // One by one they take a tenth of the time that they do at once, but nothing else gets a turn in between.
    if (index % 1000 === 999) await setImmediate();
    const file = isReal(dirname(name)) && look(join(folder, name));
    if (file && (file.isSymbolicLink() || (file.isFile() && isReadable(join(folder, name))))) files.push([name, file]);
  }
  return files;
}

/** Whether a path leads through folders alone, and not over a link to elsewhere. Undefined where it ends before. */
function realFolders(folder: string): (name: string) => boolean | undefined {
  const known = new Map<string, boolean | undefined>([[".", true]]);
  const isReal = (name: string): boolean | undefined => {
    if (!known.has(name)) known.set(name, isReal(dirname(name)) && look(join(folder, name))?.isDirectory());
    return known.get(name);
  };
  return isReal;
}

function look(path: string): Stats | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}

function isReadable(path: string): boolean {
  try {
    accessSync(path, constants.R_OK);
    return true;
  } catch {
    return false;
  }
}
