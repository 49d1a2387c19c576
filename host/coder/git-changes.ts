import { isEnvFile, withoutEnvFiles } from "#common/projects/env-files.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { namesIn, runGit } from "./run-git.ts";

const longestDiff = 60_000;
const mostNewFiles = 30;

/** The tree of a commit that holds nothing. */
const emptyTree = "4b825dc642cb6eb9a060e54bf8d69288fbee4904";

/** What has changed in a folder since the last commit, new files included. Nothing of the repository is touched. */
export async function readGitChanges(folder: string): Promise<{ filesTouched: string[]; diffPreview: string }> {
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
  return {
    filesTouched: [...changed, ...added],
    diffPreview: middleCut(diffs.join(""), { head: longestDiff / 2, tail: longestDiff / 2 }),
  };
}
