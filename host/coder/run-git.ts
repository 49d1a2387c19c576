import { execFile } from "node:child_process";
import { devNull } from "node:os";

/** Without them git would run programs that a file of the folder names, and the owner's hooks. */
const runsNothing = ["-c", "core.fsmonitor=false", "-c", "safe.bareRepository=explicit", "-c", `core.hooksPath=${devNull}`];

/** What git prints. Rejects with git's own words. */
export function runGit(folder: string, args: readonly string[], more: { env?: NodeJS.ProcessEnv; input?: string } = {}): Promise<string> {
  // Without optional locks, git doesn't refresh its index on the way.
  const env = { ...process.env, GIT_OPTIONAL_LOCKS: "0", ...more.env };
  return new Promise((resolve, reject) => {
    const options = { cwd: folder, env, maxBuffer: 64 * 1024 * 1024, windowsHide: true };
    const git = execFile("git", [...runsNothing, ...args], options, (error, stdout, stderr) => {
      // A comparison of two files ends with 1 when they differ.
      if (!error || (error.code === 1 && args.includes("--no-index"))) resolve(stdout);
      else reject(new Error(error.code === "ENOENT" ? "Git isn't installed on this computer." : stderr.trim() || error.message));
    });
    // Git may have ended before it read all of it, and then says why.
    git.stdin?.on("error", () => {}).end(more.input);
  });
}

/** Of a list that git wrote with `-z`. */
export function namesIn(output: string): string[] {
  return output.split("\0").filter(Boolean);
}
