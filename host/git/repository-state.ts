import { askRepository } from "../checkpoints/exact-git.ts";
import { namesIn, runGit } from "../coder/run-git.ts";

export interface FileStatus {
  /** Seen from the folder. */
  path: string;
  /** Both as git's letters, a blank for "as before". */
  staged: string;
  unstaged: string;
}

/** What differs from the last commit, new files included. */
export async function readStatus(folder: string): Promise<FileStatus[]> {
  const [[prefix = ""], listed] = await Promise.all([
    askRepository(folder, "--show-prefix"),
    runGit(folder, ["status", "--porcelain=v1", "-z", "--no-renames", "--untracked-files=all", "--", "."]),
  ]);
  return namesIn(listed).map((entry) => ({ staged: entry.charAt(0), unstaged: entry.charAt(1), path: entry.slice(3 + prefix.length) }));
}

/** The last commit, "" before the first one. */
export async function headOf(folder: string): Promise<string> {
  return runGit(folder, ["rev-parse", "--verify", "--quiet", "HEAD"]).then((head) => head.trim(), () => "");
}
