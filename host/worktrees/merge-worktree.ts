import { existsSync } from "node:fs";
import { join, relative } from "node:path";
import { listOf } from "../checkpoints/exact-git.ts";
import type { WholeChanges } from "../checkpoints/whole-changes.ts";
import { newErrors } from "../coder/checks/code-error.ts";
import type { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import { madeFolders } from "../coder/repo-files.ts";
import { GitError, namesIn, runGit } from "../coder/run-git.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { someNames } from "#common/text/some-names.ts";
import { commitFiles, committerIn, refuseWhileUnderWay } from "../git/commit-work.ts";
import { fastForward } from "../git/fast-forward.ts";
import { headOf, readStatus } from "../git/repository-state.ts";
import { copyDependencies } from "./copy-dependencies.ts";
import { describeErrors, hasTypeScript, inTrialFolder } from "./trial-folder.ts";
import type { WorktreeRecord } from "./worktree-records.ts";

const mostNamed = 5;
const dependencyFile = /(?:^|\/)(?:package(?:-lock)?\.json|npm-shrinkwrap\.json|yarn\.lock|pnpm-(?:lock|workspace)\.yaml|bun\.lockb?|requirements[\w.-]*\.txt|pyproject\.toml|(?:poetry|uv|Cargo|composer|Gemfile)\.lock|Pipfile(?:\.lock)?|Cargo\.toml|go\.(?:mod|sum)|composer\.json|Gemfile)$/i;

export interface MergeTools {
  changes: WholeChanges;
  checks: CompilerChecks;
  /** Where folders for a trial are made. */
  trials: string;
  /** Files of the project that other sections use as well. */
  findShared: () => Promise<ReadonlySet<string>>;
  /** Runs what changes the project's files, so that it can be taken back. */
  keepChange: (change: () => Promise<void>) => Promise<void>;
}

type Merged =
  | { ok: true; isTypeChecked: boolean }
  | { ok: false; error: string; requiresHumanConfirmation?: boolean; humanGateReason?: string; conflictingFiles?: string[] };

/** Everything in the worktree is committed there, and what others have made since then joins it. Only what then holds goes into the project. */
export async function mergeWorktree(tools: MergeTools, worktree: WorktreeRecord, humanConfirmed: boolean): Promise<Merged> {
  const { project, root, sectionTitle, branchName } = worktree;
  await refuseWithoutBranch(project);
  await commitAll(worktree);
  const [projectHead, head] = await Promise.all([headOf(project), headOf(root)]);
  if (await isWithin(project, head, projectHead)) {
    if (head !== worktree.startedFrom) return { ok: true, isTypeChecked: false };
    return { ok: false, error: "Nothing has been changed in the worktree yet." };
  }

  const secrets = await findLentSecrets(worktree, projectHead, head);
  if (secrets.length > 0) {
    return { ok: false, error: `Nothing was merged: the branch's commits hold ${someNames(secrets, mostNamed)}, which git would keep for ever with the secrets in it. Have it taken out of those commits first.` };
  }

  const { tree, conflictingFiles } = await tryMerge(root, projectHead, head);
  if (conflictingFiles.length > 0) {
    const error = `The project has other changes in the same places of ${someNames(conflictingFiles, mostNamed)}. Nothing was merged.`;
    return { ok: false, error, conflictingFiles };
  }
  const humanGateReason = humanConfirmed ? "" : await reasonToAsk(tools, worktree, projectHead, tree);
  if (humanGateReason) return { ok: false, error: "The owner has to agree first.", requiresHumanConfirmation: true, humanGateReason };

  const message = `Merge "${sectionTitle}" from ${branchName}`;
  const merged = (await isWithin(project, projectHead, head)) ? head : await commitMerge(root, { tree, parents: [projectHead, head], message });
  // There first: what doesn't go together shows where it can be mended.
  await fastForward(tools.changes, root, merged, message);
  const errors = await findNewErrors(tools, worktree, projectHead);
  if (errors.length > 0) return { ok: false, error: `Nothing was merged: the project would have a new type error. ${describeErrors(errors)}` };
  const top = await topOf(project);
  await tools.keepChange(() => fastForward(tools.changes, top, merged, message));
  return { ok: true, isTypeChecked: hasTypeScript(worktree.path) };
}

/** As in a bisect, or while the owner looks at an older commit: what is merged there is gone when he returns to his branch. */
async function refuseWithoutBranch(project: string): Promise<void> {
  await refuseWhileUnderWay(project);
  await runGit(project, ["symbolic-ref", "--quiet", "HEAD"]).catch(() => {
    throw new Error("The project is on no branch just now. Check one out, then merge.");
  });
}

/** What git would commit of the work, and no dependencies or secrets that it was only lent. */
export async function commitAll({ root, sectionTitle, botName }: WorktreeRecord): Promise<void> {
  const changed = (await readStatus(root)).filter(({ path, staged }) => !"?A".includes(staged) || !(isEnvFile(path) || path.split("/").some((name) => madeFolders.has(name))));
  if (changed.length === 0) return;
  const paths = changed.map(({ path }) => path);
  // Staged in part, it would be left out.
  await runGit(root, ["add", "--all", "--pathspec-from-file=-", "--pathspec-file-nul"], { input: listOf(paths), env: { GIT_LITERAL_PATHSPECS: "1" } });
  await commitFiles(root, paths, `${sectionTitle}: work of ${botName || "a bot"}`);
}

async function isWithin(folder: string, commit: string, other: string): Promise<boolean> {
  return runGit(folder, ["merge-base", "--is-ancestor", commit, other]).then(() => true, () => false);
}

/** Files with secrets that stand beside the project's commits, and that somebody has committed with the work, even if only for a while. */
async function findLentSecrets({ project, root }: WorktreeRecord, from: string, to: string): Promise<string[]> {
  const added = namesIn(await runGit(root, ["log", "-z", "--format=", "--name-only", "--no-renames", "--diff-filter=A", `${from}..${to}`]));
  const top = await topOf(project);
  return [...new Set(added)].filter((file) => isEnvFile(file) && existsSync(join(top, file)));
}

/** Touches no file and no branch. */
async function tryMerge(root: string, ours: string, theirs: string): Promise<{ tree: string; conflictingFiles: string[] }> {
  const listed = await runGit(root, ["merge-tree", "--write-tree", "--name-only", "--no-messages", "-z", ours, theirs]).catch((error: unknown) => {
    if (error instanceof GitError && error.exitCode === 1) return error.output;
    throw error;
  });
  const [tree = "", ...conflictingFiles] = namesIn(listed);
  return { tree, conflictingFiles: [...new Set(conflictingFiles)] };
}

/** What could harm more than the section itself. "" for nothing. */
async function reasonToAsk({ findShared }: MergeTools, { path, root }: WorktreeRecord, from: string, tree: string): Promise<string> {
  const namesOf = async (...options: string[]) => namesIn(await runGit(root, ["diff-tree", "-r", "-z", "--name-only", ...options, from, tree]));
  // A file that has only moved isn't lost.
  const [changed, deleted, shared] = await Promise.all([namesOf("--no-renames"), namesOf("-M", "--diff-filter=D"), findShared()]);
  const prefix = relative(root, path).replaceAll("\\", "/");
  const reasons = [
    ["It changes files that other sections use", changed.filter((file) => shared.has(prefix ? relative(prefix, file) : file))],
    ["It deletes", deleted],
    ["It changes what the project depends on", changed.filter((file) => dependencyFile.test(file))],
  ] as const;
  return reasons.flatMap(([reason, files]) => (files.length > 0 ? [`${reason}: ${someNames(files, mostNamed)}.`] : [])).join(" ");
}

async function commitMerge(root: string, { tree, parents, message }: { tree: string; parents: string[]; message: string }): Promise<string> {
  const options = { env: await committerIn(root), input: `${message}\n` };
  return (await runGit(root, ["commit-tree", "--no-gpg-sign", ...parents.flatMap((parent) => ["-p", parent]), tree], options)).trim();
}

/** What the project's last commit doesn't have. */
async function findNewErrors({ checks, trials }: MergeTools, { path, root }: WorktreeRecord, projectHead: string) {
  if (!hasTypeScript(path)) return [];
  const after = await checks.findTypeErrors(path);
  if (after.length === 0) return [];
  // In a folder like this one: what git ignores, such as generated types, is missing in both.
  return inTrialFolder(trials, async ({ folder, findTypeErrors }) => {
    const env = { GIT_INDEX_FILE: join(folder, ".git-index") };
    await runGit(root, ["read-tree", projectHead], { env });
    await runGit(root, ["checkout-index", "--all", `--prefix=${folder}/`], { env });
    await copyDependencies(root, folder);
    const before = join(folder, relative(root, path));
    return newErrors(hasTypeScript(before) ? await findTypeErrors(before) : [], after);
  });
}

async function topOf(folder: string): Promise<string> {
  return (await runGit(folder, ["rev-parse", "--show-toplevel"])).replace(/\n$/, "");
}
