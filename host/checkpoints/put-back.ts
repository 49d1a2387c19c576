import { chmodSync, cpSync, mkdirSync, renameSync, rmdirSync, rmSync, type Stats } from "node:fs";
import { dirname, join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { listOf, type ExactGit } from "./exact-git.ts";
import { usualRights, type FileRights } from "./file-rights.ts";
import { look, realFolders } from "./kept-files.ts";
import type { TreeChange } from "./tree-changes.ts";

/** Writes what the changes bring into a new folder: should the disk be full, nothing has been touched yet. */
export async function makeReady(git: ExactGit, ready: string, changes: readonly TreeChange[], rights: readonly FileRights[]): Promise<void> {
  const rightsOf = new Map(rights);
  const brought = changes.filter(({ change }) => change !== "removed");
  await git(["update-index", "-z", "--index-info"], { index: "back", input: listOf(brought.map(({ path, entry }) => `${entry}\t${path}`)) });
  await git(["checkout-index", "--all", `--prefix=${ready}/`], { index: "back" });
  for (const { path, entry } of brought) {
    if (!entry.startsWith("12")) chmodSync(join(ready, path), rightsOf.get(path) ?? usualRights(entry.startsWith("100755")));
  }
}

/**
 * Carries out the changes in the folder, each file whole or not at all. What they remove or replace must be saved, and stand there
 * as it did then: anything else stays. Gives the paths of those changes.
 */
export async function putBack(
  folder: string, ready: string, changes: readonly Pick<TreeChange, "path" | "change">[], saved: ReadonlyMap<string, Stats>,
): Promise<string[]> {
  const isReal = realFolders(folder);
  const isFree = (path: string, now = look(join(folder, path))) => {
    const then = saved.get(path);
    return !now || (now.ino === then?.ino && now.size === then.size && now.mtimeMs === then.mtimeMs);
  };
  const remove = (path: string) => {
    if (!isFree(path)) return false;
    rmSync(join(folder, path), { force: true });
    removeEmptyFolders(folder, path);
    return true;
  };
  const bring = (path: string) => {
    if (isReal(dirname(path)) === false) return false;
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    const now = look(join(folder, path));
    if (!(now?.isDirectory() ? isRemovedWhenEmpty(join(folder, path)) : isFree(path, now))) return false;
    moveFile(join(ready, path), join(folder, path));
    return true;
  };

  const left: string[] = [];
  // A file may come where a folder was, and the other way round.
  const removedFirst = changes.toSorted((one, other) => Number(other.change === "removed") - Number(one.change === "removed"));
  for (const [index, { path, change }] of removedFirst.entries()) {
    // An editor may save a file at any moment, so nothing gets a turn between the look at one and its change.
    if (index % 1000 === 999) await setImmediate();
    try {
      if (!(change === "removed" ? remove(path) : bring(path))) left.push(path);
    } catch (error) {
      // Nobody has written there, and nothing else will find room.
      if (/^(?:ENOSPC|EDQUOT)$/.test(String((error as NodeJS.ErrnoException).code))) throw new Error("The disk is full.", { cause: error });
      left.push(path);
    }
  }
  return left;
}

/** Those above a path in which nothing else stands. */
export function removeEmptyFolders(folder: string, path: string): void {
  for (let above = dirname(path); above !== "." && isRemovedWhenEmpty(join(folder, above)); above = dirname(above));
}

function isRemovedWhenEmpty(path: string): boolean {
  try {
    rmdirSync(path);
    return true;
  } catch {
    return false;
  }
}

export function moveFile(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    // This part of the folder is on another disk.
    const beside = `${to}.put-back`;
    try {
      cpSync(from, beside, { verbatimSymlinks: true });
      renameSync(beside, to);
    } finally {
      rmSync(beside, { force: true });
    }
  }
}
