import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { isEnvFile, withoutEnvFiles } from "#common/projects/env-files.ts";
import { unfinishedLines } from "#common/projects/unfinished-lines.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import { look } from "../checkpoints/kept-files.ts";
import { namesIn, runGit } from "./run-git.ts";
import { withoutSecretsInDiff } from "./secrets-read.ts";

const longestDiff = 60_000;
const mostNewFiles = 30;
const largestText = 1_000_000;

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
  const { filesTouched, diff, unshown } = sinceTag ? await changesSince(folder, sinceTag) : await uncommittedChanges(folder);
  const violationCount = unfinishedLines(diff).length + (await countUnfinished(folder, unshown));
  return { filesTouched, diffPreview: middleCut(sinceTag ? diff : await withoutSecretsInDiff(diff, folder), { head: longestDiff / 2, tail: longestDiff / 2 }), passed: violationCount === 0, violationCount };
}

interface Changes {
  filesTouched: string[];
  diff: string;
  /** New files for which the diff has no room. */
  unshown: string[];
}

async function changesSince(folder: string, tag: string): Promise<Changes> {
  const changes = await new CheckpointStore(folder).diff(tag, { isForModels: true });
  return {
    filesTouched: changes.map(({ filePath }) => filePath),
    diff: changes.map(({ filePath, patch }) => `diff --git a/${filePath} b/${filePath}\n${patch}\n`).join(""),
    unshown: changes.filter(({ change, patch }) => change === "added" && !patch).map(({ filePath }) => filePath),
  };
}

async function uncommittedChanges(folder: string): Promise<Changes> {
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
  const readable = added.filter((path) => !isEnvFile(path));
  for (const name of readable.slice(0, mostNewFiles)) {
    diffs.push(await git("diff", "--no-index", "--", "/dev/null", name).catch(() => ""));
  }
  return { filesTouched: [...changed, ...added], diff: diffs.join(""), unshown: readable.slice(mostNewFiles) };
}

async function countUnfinished(folder: string, newFiles: readonly string[]): Promise<number> {
  let count = 0;
  for (const name of newFiles) {
    count += unfinishedLines(`diff --git ${name}\n${readText(join(folder, name)).replace(/^/gm, "+")}`).length;
    // The host has others to answer.
    await setImmediate();
  }
  return count;
}

/** "" for what is no text, or can't be read. */
function readText(path: string): string {
  try {
    const file = look(path);
    const text = file?.isFile() && file.size <= largestText ? readFileSync(path, "utf8") : "";
    return text.includes("\0") ? "" : text;
  } catch {
    return "";
  }
}
