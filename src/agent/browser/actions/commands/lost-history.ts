import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { runToRead } from "./run-to-read.ts";

/** "rm -rf .git" and "cp -r ../template/. ." name none of the work that git alone keeps. `comes`: the names that files get here by the command. */
export async function tellLostHistory(commands: readonly PlainCommand[], cwd: string, comes: readonly string[] = []): Promise<string[]> {
  const takes = commands.some(({ folder, words: [program = "", ...rest] }) => {
    const { removes, brings } = factsOf(program);
    return (removes || brings === "copies" || program === "find") && rest.some((word) => /^\.git(?:\/|$)/.test(inPlace(folder, word)));
  });
  if (!takes && !comes.some((name) => name.startsWith(".git/"))) return [];
  const commits = await listCommits("--branches --not --remotes", cwd);
  return [`all that git keeps of this folder${commits ? `, with these commits, which no server has:\n${commits}` : ""}`];
}

/** The newest of them, one a line; "" where there are none. */
export async function listCommits(range: string, cwd: string): Promise<string> {
  const run = await runToRead(`git log --oneline -n 20 ${range}`, cwd);
  return run?.exitCode === 0 ? run.stdout.trim() : "";
}
