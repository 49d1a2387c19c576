import { existsSync } from "node:fs";
import { join } from "node:path";
import { namesIn, runGit } from "../coder/run-git.ts";
import { findProgram } from "../programs/find-program.ts";
import { beginRepository } from "../projects/new-project.ts";

const noGit = "Git isn't installed on this computer, and the studio needs it to keep what stood in a project's files. You get it at https://git-scm.com/downloads.";

/** Whether some repository keeps the folder. One around it may ignore it. */
export async function isKeptByGit(folder: string): Promise<boolean> {
  if (existsSync(join(folder, ".git"))) return true;
  // Git refuses one that belongs to somebody else, or whose settings are broken, but it is there.
  const isWithin = await runGit(folder, ["rev-parse", "--git-dir"]).then(() => true, (error: Error) => !error.message.includes("not a git repository"));
  const isIgnored = isWithin && (await runGit(folder, ["check-ignore", "--quiet", "."]).then(() => true, () => false));
  return isWithin && (!isIgnored || namesIn(await runGit(folder, ["ls-files", "-z"], { needsNoFilters: true })).length > 0);
}

/** What is kept of a folder stands in its repository. One that has none gets it, as new projects do. */
export async function readyRepository(folder: string): Promise<void> {
  if (!findProgram(["git"], [])) throw new Error(noGit);
  if (!(await isKeptByGit(folder))) await beginRepository(folder);
}
