/*
 * Asks git about a repository and turns its output into plain values, keeping nothing between
 * calls. An empty result of `headOf` stands for a repository without commits, and both
 * `listOpenWork` and `listVersions` check it first, because a log needs a commit to start from.
 * Where a missing stash, push target or setting makes git fail, that is read as nothing there.
 */
import type { FileVersion, OpenWork } from "#common/operations/git-operations.ts";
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
  // With the prefix "shop/", the entry " M shop/cart.html" gives a blank, "M" and, from position 3
  // + 5, "cart.html". This needs one path in each entry, which `--no-renames` ensures: a rename
  // would add the old path without letters before it.
  return namesIn(listed).map((entry) => ({ staged: entry.charAt(0), unstaged: entry.charAt(1), path: entry.slice(3 + prefix.length) }));
}

/** The last commit, "" before the first one. */
export async function headOf(folder: string): Promise<string> {
  return runGit(folder, ["rev-parse", "--verify", "--quiet", "HEAD"]).then((head) => head.trim(), () => "");
}

interface Push {
  server?: string | undefined;
  branches?: "all" | readonly string[] | undefined;
}

/** "push = refs/heads/*:refs/heads/*", "mirror = true", "default = matching" */
const pushesAll = /\.push \S*\*|\.mirror true|push\.default matching/;

async function listUnpushed(folder: string, { server, branches = [] }: Push): Promise<string> {
  const settings = await runGit(folder, ["config", "--get-regexp", "^(remote\\..*\\.(push|mirror)|push\\.default)$"]).catch(() => "");
  // The settings count only when a server is named without branches. Otherwise the named branches
  // are compared, or HEAD when there are none.
  const isAll = branches === "all" || (server !== undefined && branches.length === 0 && pushesAll.test(settings));
  const pushed = isAll ? ["--branches"] : branches.length > 0 ? branches : ["HEAD"];
  const known = server ? `--remotes=${server}` : "--remotes";
  const list = (refs: readonly string[]) => runGit(folder, ["log", ...refs, "--not", known, "--name-only", "--format=", "-z"]);
  // A branch name that git can't resolve makes the whole log fail; HEAD is listed in its place.
  return list(pushed).catch(() => list(["HEAD"]));
}

export async function listOpenWork(folder: string, push: Push = {}): Promise<OpenWork> {
  const hasCommits = (await headOf(folder)) !== "";
  const [status, ignored, unpushed, unmerged, stashed, remotes, aim] = await Promise.all([
    readStatus(folder),
    runGit(folder, ["ls-files", "--others", "--ignored", "--exclude-standard", "--directory", "-z"]),
    hasCommits ? listUnpushed(folder, push) : "",
    hasCommits ? runGit(folder, ["for-each-ref", "--no-merged=HEAD", "--format=%(refname:short)", "refs/heads"]) : "",
    runGit(folder, ["log", "--walk-reflogs", "--format=%gs", "refs/stash", "--"]).catch(() => ""),
    runGit(folder, ["remote", "-v"]),
    runGit(folder, ["rev-parse", "--abbrev-ref", "@{push}"]).catch(() => ""),
  ]);
  // Git prints a line for fetching and one for pushing, and only the latter is taken. What stands
  // between "://" and "@" is cut, so that no sign-in data gets into the result.
  const servers = Array.from(remotes.matchAll(/^(\S+)\t(.*) \(push\)$/gm), ([, name = "", address = ""]) => `${name} ${address.replace(/:\/\/[^\s/@]*@/, "://")}`);
  const linesOf = (text: string) => text.split("\n").filter(Boolean);
  // A new file has "??", which holds no letter: it counts as uncommitted but not as staged.
  return {
    servers, pushesTo: aim.trim(), uncommitted: status.map(({ path }) => path), staged: status.filter(({ staged }) => /\w/.test(staged)).map(({ path }) => path), ignored: namesIn(ignored), unmerged: linesOf(unmerged), stashed: linesOf(stashed),
    unpushed: [...new Set(namesIn(unpushed).map((name) => name.trim()).filter(Boolean))],
  };
}

const mostVersions = 40;

/** The commits that have changed any of the files, the newest first, and the newest of them in which these aren't as they stand now. */
export async function listVersions(folder: string, files: readonly string[]): Promise<{ versions: FileVersion[]; newestOther: string | null }> {
  // Without a path after "--", git would list the commits of all files.
  if (files.length === 0 || !(await headOf(folder))) return { versions: [], newestOther: null };
  // A name such as "[id].ts" is then taken as it stands, not as a pattern.
  const env = { GIT_LITERAL_PATHSPECS: "1" };
  const listed = await runGit(folder, ["log", `--max-count=${mostVersions}`, "-z", "--format=%h%x09%ct%x09%s", "--", ...files], { env });
  const versions = namesIn(listed).map((entry) => {
    const [commitShort = "", seconds = "0", ...subject] = entry.split("\t");
    // A subject may itself contain tabs, so the remaining parts are joined again. Git gives
    // seconds, `at` is in milliseconds.
    return { commitShort, subject: subject.join("\t"), at: Number(seconds) * 1000 };
  });
  // Each diff compares a commit with the files on disk. If they are as in the newest commit, the
  // first diff is empty and the next older commit is tried.
  for (const { commitShort } of versions) {
    const differing = await runGit(folder, ["diff", "--name-only", "-z", commitShort, "--", ...files], { env });
    if (differing) return { versions, newestOther: commitShort };
  }
  return { versions, newestOther: null };
}
