import { isEnvFile, withoutEnvFiles } from "#common/projects/env-files.ts";
import { unfinishedLines } from "#common/projects/unfinished-lines.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import { namesIn, runGit } from "./run-git.ts";

const longestDiff = 60_000;
const mostNewFiles = 30;

/** The tree of a commit that holds nothing. */
const emptyTree = "4b825dc642cb6eb9a060e54bf8d69288fbee4904";

interface AuditedChanges {
  filesTouched: string[];
  diffPreview: string;
  passed: boolean;
  /** Lines that look unfinished. */
  violationCount: number;
}

/** What has changed in a folder since the last commit, or since a checkpoint. Nothing of the repository is touched. */
export async function auditGitChanges(folder: string, sinceTag?: string): Promise<AuditedChanges> {
  const { filesTouched, diff } = sinceTag ? await changesSince(folder, sinceTag) : await uncommittedChanges(folder);
  const violationCount = unfinishedLines(diff).length;
  return { filesTouched, diffPreview: middleCut(diff, { head: longestDiff / 2, tail: longestDiff / 2 }), passed: violationCount === 0, violationCount };
}

async function changesSince(folder: string, tag: string): Promise<{ filesTouched: string[]; diff: string }> {
  const changes = await new CheckpointStore(folder).diff(tag);
  return {
    filesTouched: changes.map(({ filePath }) => filePath),
    diff: changes.map(({ filePath, patch }) => `diff --git a/${filePath} b/${filePath}\n${patch}\n`).join(""),
  };
}

async function uncommittedChanges(folder: string): Promise<{ filesTouched: string[]; diff: string }> {
  const git = (...args: string[]) => runGit(folder, args);
  // Fails, in git's own words, where there is no repository.
  await git("rev-parse", "--git-dir");
  const base = await git("rev-parse", "--verify", "--quiet", "HEAD").then((head) => head.trim(), () => emptyTree);
  const [changed, added] = await Promise.all([
    git("diff", "--relative", "--name-only", "-z", base, "--", ".").then(namesIn),
    git("ls-files", "--others", "--exclude-standard", "-z", "--", ".").then(namesIn),
  ]);
  // Their names are told, but not what they hold: models read the changes.
  const diffs = [await git("diff", "--relative", base, "--", ".", ...withoutEnvFiles)];
  for (const name of added.filter((path) => !isEnvFile(path)).slice(0, mostNewFiles)) {
    diffs.push(await git("diff", "--no-index", "--", "/dev/null", name).catch(() => ""));
  }
  return { filesTouched: [...changed, ...added], diff: diffs.join("") };
}
