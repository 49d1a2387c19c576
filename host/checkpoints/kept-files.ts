import { accessSync, constants, lstatSync, type Stats } from "node:fs";
import { dirname, join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { isEnvFile } from "#common/projects/env-files.ts";
import { madeFolders } from "../coder/repo-files.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import { listOf } from "./exact-git.ts";

const largestNewFile = 50_000_000;
/** What the repository itself holds only encrypted, or not at all because it is large. */
const otherKeepers = ["git-crypt", "crypt", "lfs"];
const keptByOthers = otherKeepers.map((filter) => `:(exclude,attr:filter=${filter})`);

export interface KeptFiles {
  /** Each as it was when it was looked at, which was before git read it. */
  files: Map<string, Stats>;
  /** Other files that stand there, and folders of them. */
  leftOut: string[];
  /** What the owner has given to git. */
  known: ReadonlySet<string>;
}

/** Secrets, and what the studio keeps in a project. No checkpoint holds them, and no rewind touches them. */
export function isKeptOut(path: string): boolean {
  return isEnvFile(path) || path.split("/").includes(".daravor");
}

export async function findKeptByOthers(folder: string, paths: readonly string[]): Promise<ReadonlySet<string>> {
  const fields = (await runGit(folder, ["check-attr", "-z", "--stdin", "filter"], { input: listOf(paths) })).split("\0");
  return new Set(paths.filter((_path, index) => otherKeepers.includes(fields[3 * index + 2] ?? "")));
}

/** Those of the files that belong into no repository, or only encrypted: secrets, and what the owner has git ignore. */
export async function findLeftOutOfGit(folder: string, paths: readonly string[]): Promise<string[]> {
  const [ignored, keptByOthers] = await Promise.all([
    // It fails where none is.
    runGit(folder, ["check-ignore", "-z", "--stdin"], { input: listOf(paths) }).then(namesIn, (): string[] => []), findKeptByOthers(folder, paths),
  ]);
  return paths.filter((path) => isKeptOut(path) || keptByOthers.has(path) || ignored.includes(path));
}

/** The files of a folder that a checkpoint holds. Those that another checkpoint holds are among them in any case. */
export async function findKeptFiles(folder: string, heldElsewhere: readonly string[] = []): Promise<KeptFiles> {
  const list = (...args: string[]) => runGit(folder, ["ls-files", "-z", ...args, "--", ".", ...keptByOthers], { needsNoFilters: true }).then(namesIn);
  const [known, others, ignored] = await Promise.all([
    list(), list("--others", "--exclude-standard"), list("--others", "--ignored", "--exclude-standard", "--directory"),
  ]);
  const inAnyCase = new Set([...known, ...heldElsewhere]);
  const names = new Set(inAnyCase);
  // Git also names the folders above an ignored file that stands alone in them.
  const leftOut = new Set(ignored.filter((name, index) => !name.endsWith("/") || !ignored[index + 1]?.startsWith(name)).map(withoutSlash));
  for (const name of others) {
    const made = madeFolderAbove(name);
    if (made) leftOut.add(made);
    else names.add(withoutSlash(name));
  }

  const files = new Map<string, Stats>();
  const isReal = realFolders(folder);
  let count = 0;
  for (const name of names) {
    // One by one they take a tenth of the time that they do at once, but nothing else gets a turn in between.
    if (++count % 1000 === 0) await setImmediate();
    const file = isReal(dirname(name)) && look(join(folder, name));
    if (!file) continue;
    const canBeKept = file.isSymbolicLink() || (file.isFile() && isReadable(join(folder, name)));
    if (canBeKept && !isKeptOut(name) && (file.size <= largestNewFile || inAnyCase.has(name))) files.set(name, file);
    // Also a folder: a repository of its own, or one that stands where git knows a file. What it hides there, it doesn't list.
    else leftOut.add(name);
  }
  return { files, leftOut: [...leftOut], known: new Set(known) };
}

/** As git ends the names of folders. */
function withoutSlash(name: string): string {
  return name.replace(/\/$/, "");
}

function madeFolderAbove(name: string): string | undefined {
  const folders = name.split("/").slice(0, -1);
  const index = folders.findIndex((folder) => madeFolders.has(folder));
  return index < 0 ? undefined : folders.slice(0, index + 1).join("/");
}

/** Whether a path leads through folders alone, and not over a link to elsewhere. Undefined where it ends before. */
export function realFolders(folder: string): (name: string) => boolean | undefined {
  const known = new Map<string, boolean | undefined>([[".", true]]);
  const isReal = (name: string): boolean | undefined => {
    if (!known.has(name)) known.set(name, isReal(dirname(name)) && look(join(folder, name))?.isDirectory());
    return known.get(name);
  };
  return isReal;
}

export function look(path: string): Stats | undefined {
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
