/*
 * Offers the newest commit of the branch that the studio's clone follows. Each look fetches first
 * and then reads everything about the new version from git's own store, so the owner's files stay
 * untouched. The two commits found then, from and to, are handed on to findObstacle and prepare,
 * which compare and export exactly these. The preparation builds the exported copy in its own
 * folder.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { reasonOf } from "#common/text/reason-of.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import { namesIn, runGit } from "../../coder/run-git.ts";
import { headOf, readStatus } from "../../git/repository-state.ts";
import type { Preparation } from "./preparation.ts";
import type { ChangedParts, VersionSource } from "./version-source.ts";

const longestFetchMs = 2 * 60_000;
const mostNotes = 20;
const mostNamed = 3;
const ofProgram = /^(?:src|host|public)\//;
/** The owner runs what stands there: where git may go and how it signs in is for him to say. But nobody on the way may change it. */
const fetching = {
  GIT_ALLOW_PROTOCOL: "https:ssh:file", GIT_TERMINAL_PROMPT: "0",
  ...(!process.env["GIT_SSH_COMMAND"] && { GIT_SSH_COMMAND: "ssh -oBatchMode=yes -oConnectTimeout=30" }),
};

/** Whether the folder is a clone in which some branch follows one of a server. */
export function isCheckout(root: string): boolean {
  const settings = join(root, ".git/config");
  // Git writes a "merge =" line into a branch's section once that branch follows another.
  return existsSync(settings) && /^\s*merge\s*=/m.test(readFileSync(settings, "utf8"));
}

/** The studio's folder goes forward with its branch on the server. */
export function commitsOf(root: string, preparation: Preparation): VersionSource {
  const git = async (...args: string[]) => (await runGit(root, args, { needsNoFilters: args[0] === "show" })).trim();

  return async () => {
    const from = await headOf(root);
    const branch = await git("branch", "--show-current");
    // Prints something like "origin refs/heads/main". A branch that follows none leaves remote
    // empty, and a detached HEAD leaves branch empty; both end in the error below.
    const [remote = "", ref = ""] = (await git("for-each-ref", "--format=%(upstream:remotename) %(upstream:remoteref)", `refs/heads/${branch}`)).split(" ");
    if (!branch || !remote) throw new Error("The studio's folder is on no branch that a server has as well.");
    await runGit(root, ["fetch", "--quiet", "--no-tags", "--recurse-submodules=no", "--", remote, ref], { env: fetching, limitMs: longestFetchMs, needsNoFilters: true })
      .catch((error: unknown) => {
        throw new Error(`The server of the studio's folder doesn't answer at the moment. Git says: ${shorten(reasonOf(error).replace(/\s+/g, " "), 160)}`, { cause: error });
      });
    const to = await git("rev-parse", "@{upstream}");
    // Counts the commits that the server's branch has and this one lacks. After a fetch without
    // news it is 0, and isNewer is false.
    const count = Number(await git("rev-list", "--count", `${from}..${to}`));
    const [short = "", publishedAt = ""] = (await git("log", "--max-count=1", "--format=%h %cI", to)).split(" ");
    const { version } = JSON.parse(await git("show", `${to}:package.json`)) as { version: string };
    return {
      publishedAt, isNewer: count > 0, version: `${version} (${short})`, name: `${count} newer ${count === 1 ? "change" : "changes"}`,
      notes: await git("log", `--max-count=${mostNotes}`, "--format=%s", `${from}..${to}`),
      findObstacle: () => findObstacle(from, to),
      prepare: (folder) => prepare(from, to, folder),
    };
  };

  async function prepare(from: string, to: string, folder: string): Promise<ChangedParts> {
    // An index of its own, beside the folder, lets git write out the new version without touching
    // what the owner has staged in his.
    const index = { GIT_INDEX_FILE: `${folder}-index` };
    await runGit(root, ["read-tree", to], { env: index });
    // Git puts the prefix before each path as plain text. Without the slash at its end the files
    // would land beside the folder, under names that begin with its own.
    await runGit(root, ["checkout-index", "--all", "--quiet", `--prefix=${folder}/`], { env: index });
    // Git gives the commit's time in seconds, and three zeros make it milliseconds: 1700000000
    // becomes 1700000000000.
    const folders = await preparation.run(folder, "scripts/build.mjs", { SOURCES_AT: `${await git("log", "--max-count=1", "--format=%ct", to)}000` });
    return { folders: [...folders, "dist"], commits: { from, to }, ...(await filesBetween(from, to)) };
  }

  /** What the owner has changed himself stays as it is. */
  async function findObstacle(from: string, to: string): Promise<string> {
    // The changed files are reckoned from this commit. If HEAD has moved since the look, they
    // would no longer fit the folder.
    if ((await headOf(root)) !== from) return "The studio's folder has changed meanwhile. Try again.";
    // Git answers through its exit code, so a rejected call is taken as "no": the branch here has
    // commits that the server's lacks, and can't simply go forward.
    const isBehind = await git("merge-base", "--is-ancestor", from, to).then(() => true, () => false);
    if (!isBehind) return "The studio's folder has commits of your own. Merge the server's branch there yourself.";
    const { files } = await filesBetween(from, to);
    // His own notes may lie there; but a new file of the program would be missing in what runs afterwards.
    const changed = (await readStatus(root)).filter(({ path, unstaged }) => unstaged !== "?" || ofProgram.test(path) || files.includes(path));
    return changed.length > 0 ? `You have changed ${someNames(changed.map(({ path }) => path), mostNamed)} in the studio's folder. Commit or undo that first.` : "";
  }

  async function filesBetween(from: string, to: string): Promise<Pick<ChangedParts, "files" | "removed">> {
    // The fields alternate between a letter and a path, as in M, src/a.ts, D, src/b.ts. Without
    // "--no-renames" a rename could bring two paths after one letter and shift all pairs behind
    // it.
    const fields = namesIn(await runGit(root, ["diff-tree", "-r", "-z", "--name-status", "--no-renames", from, to]));
    // Paths stand at odd places, each with its letter just before: in the example files gets
    // src/a.ts and removed gets src/b.ts.
    const named = (isMeant: (letter: string) => boolean) => fields.filter((_path, place) => place % 2 === 1 && isMeant(fields[place - 1] ?? ""));
    return { files: named((letter) => letter !== "D"), removed: named((letter) => letter === "D") };
  }
}
