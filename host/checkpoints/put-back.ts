import { chmod, rm, rmdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { namesIn, runGit } from "../coder/run-git.ts";
import { listOf, type ExactGit } from "./exact-git.ts";
import { takenNames } from "./kept-files.ts";
import type { TreeChange } from "./tree-changes.ts";

/** Carries out the changes in the folder. What they remove or replace must be kept elsewhere already. */
export async function putBack(folder: string, git: ExactGit, changes: readonly TreeChange[], ownersOnly: readonly string[]): Promise<void> {
  const rules = changes.filter(({ path }) => basename(path) === ".gitignore");
  const takenByRules = await carryOut(folder, git, rules, ownersOnly);
  // What these rules hide from git was no part of the checkpoint, but may have stood there too.
  const hidden = rules.length > 0 ? await ignoredOf(folder, pathsOf(changes, "removed")) : new Set<string>();
  const others = changes.filter((change) => !rules.includes(change) && !hidden.has(change.path));
  const taken = [...takenByRules, ...(await carryOut(folder, git, others, ownersOnly))];
  if (taken.length === 0) return;
  throw new Error(`All files were put back but these, where something stands that no checkpoint holds: ${taken.join(", ")}`);
}

/** Gives the files that could not be written without a loss. */
async function carryOut(folder: string, git: ExactGit, changes: readonly TreeChange[], ownersOnly: readonly string[]): Promise<string[]> {
  await removeFiles(folder, pathsOf(changes, "removed"));
  const taken = takenNames(folder, pathsOf(changes, "added"));
  const isTaken = new Set(taken);
  const written = new Map(changes.flatMap(({ path, change, entry }) => (change === "removed" || isTaken.has(path) ? [] : [[path, entry]])));
  if (written.size === 0) return taken;
  await git(["update-index", "-z", "--index-info"], { index: "back", input: listOf(Array.from(written, ([path, entry]) => `${entry}\t${path}`)) });
  await git(["checkout-index", "--all", "--force"], { index: "back" });
  // Git knows only whether a file can be run.
  await Promise.all(ownersOnly.map((path) => {
    const entry = written.get(path);
    return entry && chmod(join(folder, path), entry.startsWith("100755") ? 0o700 : 0o600);
  }));
  return taken;
}

function pathsOf(changes: readonly TreeChange[], kind: TreeChange["change"]): string[] {
  return changes.filter(({ change }) => change === kind).map(({ path }) => path);
}

/** And the folders that this leaves empty. */
async function removeFiles(folder: string, paths: readonly string[]): Promise<void> {
  await Promise.all(paths.map((path) => rm(join(folder, path), { force: true })));
  const folders = new Set<string>();
  for (const path of paths) for (let above = dirname(path); above !== "."; above = dirname(above)) folders.add(above);
  const deepestFirst = [...folders].toSorted((one, other) => other.length - one.length);
  for (const path of deepestFirst) await rmdir(join(folder, path)).catch(() => {});
}

async function ignoredOf(folder: string, paths: readonly string[]): Promise<Set<string>> {
  // It also fails when none of them is.
  return new Set(await runGit(folder, ["check-ignore", "-z", "--stdin"], { input: listOf(paths) }).then(namesIn, () => []));
}
