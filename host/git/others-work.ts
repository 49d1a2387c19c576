import type { OthersFiles, OthersWork, WorkSource } from "#common/operations/git-operations.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import { headOf } from "./repository-state.ts";

const mostCommits = 2000;
/** What git notes of a commit that was made in this folder. All else came from elsewhere. */
const madeHere = ["^commit", "^revert", "^cherry-pick", "^rebase .pick"].map((deed) => `--grep-reflog=${deed}`);

/** Where the branch in front gets its work from, and who has written the last of it. */
export async function readSource(folder: string): Promise<WorkSource> {
  const upstream = await ask(folder, ["rev-parse", "--abbrev-ref", "--symbolic-full-name", "@{upstream}"]);
  const remotes = (await ask(folder, ["remote"])).split("\n").filter((name) => name && !name.startsWith("-"));
  const remote = remotes.find((name) => upstream.startsWith(`${name}/`)) ?? remotes[0] ?? "";
  const address = remote && (await ask(folder, ["ls-remote", "--get-url", remote]));
  return { upstream, server: address.replace(/:\/\/[^\s/@]*@/, "://"), authors: authorsIn(await ask(folder, ["log", "--format=%an", `--max-count=${mostCommits}`])) };
}

/** What the commits would bring that `names` lead to, and that neither stand here or in `known` already, nor were made in this folder. Names that lead to no commit bring nothing. */
export async function findOthersWork(folder: string, names: readonly string[], known: readonly string[]): Promise<OthersWork> {
  const commits = (await Promise.all(names.flatMap((name) => name.split(/\.{2,3}/)).filter(Boolean).map((name) => commitOf(folder, name)))).filter(Boolean);
  if (commits.length === 0) return { commits: 0, authors: [] };
  const others = (await Promise.all(["HEAD", ...known].map((name) => commitOf(folder, name)))).filter(Boolean);
  const [found, here] = await Promise.all([
    runGit(folder, ["log", "--format=%H %an", `--max-count=${mostCommits}`, ...commits, "--not", ...others, "--"]),
    commitsMadeHere(folder),
  ]);
  const lines = found.split("\n").filter((line) => line && !here.has(line.split(" ", 1)[0] ?? ""));
  return { commits: lines.length, authors: authorsIn(lines.map((line) => line.replace(/^\S+ /, "")).join("\n")) };
}

/** What has come by commits that weren't made in this folder. */
export async function findOthersFiles(folder: string, since: string): Promise<OthersFiles> {
  const head = await headOf(folder);
  if (!since || head === since) return { head, files: [], authors: [] };
  const [found, here] = await Promise.all([
    runGit(folder, ["log", "-z", "--name-only", "--relative", "--no-renames", "--format=%x01%H %an", `--max-count=${mostCommits}`, `${since}..HEAD`, "--"]),
    commitsMadeHere(folder),
  ]);
  const others = found.split("\x01").map((commit) => namesIn(commit)).filter(([title = "", ...files]) => files.length > 0 && !here.has(title.split(" ", 1)[0] ?? ""));
  return {
    head, files: [...new Set(others.flatMap(([, ...files]) => files.map((file) => file.replace(/^\n/, "")).filter(Boolean)))],
    authors: authorsIn(others.map(([title = ""]) => title.replace(/^\S+ /, "")).join("\n")),
  };
}

async function commitsMadeHere(folder: string): Promise<ReadonlySet<string>> {
  return new Set((await ask(folder, ["log", "--walk-reflogs", "--all", "--format=%H", ...madeHere])).split("\n"));
}

/** "git checkout mint" also finds the branch of that name on a server. */
async function commitOf(folder: string, name: string): Promise<string> {
  if (name.startsWith("-")) return "";
  const [onServer = ""] = (await ask(folder, ["for-each-ref", "--format=%(objectname)", `refs/remotes/*/${name}`])).split("\n");
  return (await ask(folder, ["rev-parse", "--verify", "--quiet", "--end-of-options", `${name}^{commit}`])) || onServer;
}

/** Who has written most comes first. */
function authorsIn(lines: string): string[] {
  const counts = new Map<string, number>();
  for (const name of lines.split("\n").filter(Boolean)) counts.set(name, (counts.get(name) ?? 0) + 1);
  return [...counts].toSorted(([, one], [, other]) => other - one).map(([name]) => name);
}

/** "" where git has nothing to say. */
function ask(folder: string, args: readonly string[]): Promise<string> {
  return runGit(folder, args).then((said) => said.trim(), () => "");
}
