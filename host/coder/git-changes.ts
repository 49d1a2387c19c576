import { execFile } from "node:child_process";
import { middleCut } from "#common/text/middle-cut.ts";

const longestDiff = 60_000;
const mostNewFiles = 30;

/** Their names are told, but not what they hold: models read the changes. */
const secretFile = /(?:^|\/)\.env[^/]*$/;

/** The tree of a commit that holds nothing. */
const emptyTree = "4b825dc642cb6eb9a060e54bf8d69288fbee4904";
/** Without them git would run programs that a file of the folder names. */
const runsNothing = ["-c", "core.fsmonitor=false", "-c", "safe.bareRepository=explicit"];
const plainDiff = ["diff", "--no-ext-diff", "--no-textconv", "--no-color"];

/** What has changed in a folder since the last commit, new files included. Nothing of the repository is touched. */
export async function readGitChanges(folder: string): Promise<{ filesTouched: string[]; diffPreview: string }> {
  const git = (...args: string[]) => runGit(folder, args);
  // Fails, in git's own words, where there is no repository.
  await git("rev-parse", "--git-dir");
  const base = await git("rev-parse", "--verify", "--quiet", "HEAD").then((head) => head.trim(), () => emptyTree);
  const [changed, added] = await Promise.all([
    git(...plainDiff, "--relative", "--name-only", "-z", base, "--", ".").then(namesIn),
    git("ls-files", "--others", "--exclude-standard", "-z", "--", ".").then(namesIn),
  ]);
  const diffs = [await git(...plainDiff, "--relative", base, "--", ".", ":(exclude,glob)**/.env*")];
  for (const name of added.filter((path) => !secretFile.test(path)).slice(0, mostNewFiles)) {
    diffs.push(await git(...plainDiff, "--no-index", "--", "/dev/null", name).catch(() => ""));
  }
  return {
    filesTouched: [...changed, ...added],
    diffPreview: middleCut(diffs.join(""), { head: longestDiff / 2, tail: longestDiff / 2 }),
  };
}

function namesIn(output: string): string[] {
  return output.split("\0").filter(Boolean);
}

function runGit(folder: string, args: readonly string[]): Promise<string> {
  // Without optional locks, git doesn't refresh its index on the way.
  const env = { ...process.env, GIT_OPTIONAL_LOCKS: "0" };
  return new Promise((resolve, reject) => {
    execFile("git", [...runsNothing, ...args], { cwd: folder, env, maxBuffer: 64 * 1024 * 1024, windowsHide: true }, (error, stdout, stderr) => {
      // A comparison of two files ends with 1 when they differ.
      if (!error || (error.code === 1 && args.includes("--no-index"))) resolve(stdout);
      else reject(new Error(error.code === "ENOENT" ? "Git isn't installed on this computer." : stderr.trim() || error.message));
    });
  });
}
