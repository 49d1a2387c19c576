import { constants } from "node:fs";
import { copyFile, mkdir, realpath, rename, rm } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { isEnvFile } from "#common/projects/env-files.ts";
import { projectSlug } from "#common/projects/new-project-record.ts";
import { plainly } from "#common/text/plainly.ts";
import { someNames } from "#common/text/some-names.ts";
import { askRepository } from "../checkpoints/exact-git.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { runGit } from "../coder/run-git.ts";
import { headOf, readStatus } from "../git/repository-state.ts";
import type { AppPlace } from "./app-places.ts";
import { copyDependencies } from "./copy-dependencies.ts";

const mostNamed = 5;

/** Throws where the new branch would lack work that the section needs. */
export async function refuseWithoutCommit(project: string, place: AppPlace): Promise<void> {
  if (!(await headOf(project))) {
    throw new Error("The project has no commit yet, and a branch has to begin with one. Commit its files first.");
  }
  const uncommitted = new Set((await readStatus(project)).map(({ path }) => path));
  const [shared, own] = [place.sharedSpineFiles, place.files].map((files) => files.filter((file) => uncommitted.has(file))) as [string[], string[]];
  if (shared.length > 0) {
    throw new Error(`Spine-First gate: other sections use ${someNames(shared, mostNamed)} too, and the changes there aren't committed yet. Commit them first, else the new branch lacks them.`);
  }
  if (own.length > 0) {
    throw new Error(`The section's changes in ${someNames(own, mostNamed)} aren't committed yet. Commit them first, else the new branch lacks them.`);
  }
}

interface MadeWorktree {
  root: string;
  path: string;
  branchName: string;
  startedFrom: string;
}

/** A working tree of the project's repository in a new folder, ready to run. Nothing is left of one that fails. */
export async function makeWorktree(project: string, folder: string, slug: string): Promise<MadeWorktree> {
  const [top = "", prefix = ""] = await askRepository(project, "--show-toplevel", "--show-prefix");
  const startedFrom = await headOf(project);
  const branchName = await freeBranch(project, slug);
  await mkdir(dirname(folder), { recursive: true });
  await runGit(project, ["worktree", "add", "--quiet", "-b", branchName, "--", folder, startedFrom]);
  try {
    const root = await realpath(folder);
    await Promise.all([copyDependencies(top, root), copyEnvFiles(top, root)]);
    const path = resolve(root, prefix);
    await mkdir(path, { recursive: true });
    return { root, path, branchName, startedFrom };
  } catch (error) {
    await removeWorktree(project, { root: folder, branchName }, startedFrom);
    throw error;
  }
}

/** `kept`: the last commit there whose files stand elsewhere too. A branch that has gone on from it stays. */
export async function removeWorktree(project: string, { root, branchName }: Pick<MadeWorktree, "root" | "branchName">, kept: string): Promise<void> {
  // Tens of thousands of files go in their own time, or with the next start.
  const gone = `${root}-gone`;
  await rename(root, gone).catch(ignoreMissing);
  void rm(gone, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  await runGit(project, ["worktree", "prune"]);
  const last = await runGit(project, ["rev-parse", "--verify", "--quiet", `refs/heads/${branchName}`]).then((commit) => commit.trim(), () => "");
  if (last === kept || (last && (await isHeldBeside(project, branchName, last)))) {
    await runGit(project, ["branch", "--quiet", "-D", "--", branchName]).catch(() => {});
  }
}

/** Whether another branch or a tag leads to a commit. What only the project's folder stands at is gone once somebody checks out a branch there. */
export async function isHeldBeside(project: string, branchName: string, commit: string): Promise<boolean> {
  const names = await runGit(project, ["for-each-ref", `--contains=${commit}`, "--format=%(refname)", "refs/heads", "refs/tags", "refs/remotes"]);
  return names.split("\n").some((name) => name !== "" && name !== `refs/heads/${branchName}`);
}

async function freeBranch(project: string, slug: string): Promise<string> {
  const known = new Set((await runGit(project, ["for-each-ref", "--format=%(refname:short)", "refs/heads"])).toLowerCase().split("\n"));
  // Where a branch has this name, none can have one that goes on after a slash.
  const name = `section${known.has("section") ? "-" : "/"}${projectSlug(plainly(slug)).slice(0, 60).replace(/^-|-$/g, "") || "page"}`;
  for (let count = 1; ; count += 1) {
    const free = count === 1 ? name : `${name}-${count}`;
    if (!known.has(free)) return free;
  }
}

/** Git ignores them, but the app doesn't run without. */
async function copyEnvFiles(from: string, to: string): Promise<void> {
  const files = (await listRepoFiles(from)).filter(isEnvFile);
  await Promise.all(files.map(async (file) => {
    await mkdir(dirname(join(to, file)), { recursive: true });
    // What git keeps has come with the branch.
    await copyFile(join(from, file), join(to, file), constants.COPYFILE_EXCL).catch(ignoreExisting);
  }));
}

function ignoreExisting(error: NodeJS.ErrnoException): void {
  if (error.code !== "EEXIST") throw error;
}

function ignoreMissing(error: NodeJS.ErrnoException): void {
  if (error.code !== "ENOENT") throw error;
}
