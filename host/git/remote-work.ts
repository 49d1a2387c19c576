import { rm } from "node:fs/promises";
import { fileName } from "#common/text/file-name.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { GitError, readSettings, runGit, withSettings } from "../coder/run-git.ts";

/** An agent's step takes four minutes at most. */
const longestCloneMs = 220_000;
const longestPushMs = 3 * 60_000;
/** "git@server:owner/project.git", as servers show it. */
const shortSshAddress = /^\w[\w.-]*@\w[\w.-]*:(?!\/\/)[^\s-]\S*$/;
const pullRequestPage = /pull|merge_request|compare/i;
const usualSsh = "ssh -oBatchMode=yes -oConnectTimeout=30 -oServerAliveInterval=15";
/** As owners set it for a project of another account. */
const onlyPicksKey = /^ssh(?: -i ?[\w~./@-]+| -p ?\d+| -o ?(?:IdentitiesOnly|IdentityFile|BatchMode)=[\w~./@-]+)*$/;
const usualMainBranches = new Set(["main", "master"]);

/** Where a repository comes from, and what its folder may be called. Throws for what is no server's address. */
export function readCloneAddress(text: string): { url: string; name: string } {
  const written = text.trim();
  const address = shortSshAddress.test(written) ? null : URL.canParse(written) && new URL(written);
  const isServer = address === null || (address && /^(?:https|ssh):$/.test(address.protocol) && /^\w/.test(address.hostname) && !address.username.startsWith("-"));
  if (!isServer) throw new Error('Repositories are cloned from addresses that begin with "https://", "ssh://" or "git@server:".');
  // Git would write it into the new folder, for all to read.
  if (address?.password) throw new Error("The address holds a password. Leave it out, and let git's own credential store sign in.");
  return { url: written, name: fileName(written.replace(/\/+$/, "")).replace(/^.*:|\.git$/g, "") || "repository" };
}

/** Into a folder that is there and empty. It is gone when this fails. */
export async function cloneRepository(url: string, folder: string): Promise<void> {
  try {
    await runGit(folder, ["clone", "--quiet", "--", url, "."], { env: await serverSettings(folder), limitMs: longestCloneMs });
  } catch (error) {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    throw error;
  }
}

export async function createBranch(folder: string, name: string): Promise<string> {
  const branch = name.trim();
  await runGit(folder, ["check-ref-format", `refs/heads/${branch}`]).catch((error: unknown) => {
    throw error instanceof GitError ? new Error(`"${branch}" can't be the name of a branch.`) : error;
  });
  if (branch.startsWith("-")) throw new Error("The name of a branch can't begin with a hyphen.");
  await runGit(folder, ["switch", "--quiet", "--create", branch]);
  return branch;
}

export interface PushTarget {
  branch: string;
  /** Without a password, should it hold one. */
  remoteUrl: string;
}

export async function findPushTarget(folder: string): Promise<PushTarget & { remote: string }> {
  const branch = (await runGit(folder, ["branch", "--show-current"])).trim();
  if (!branch) throw new Error("No branch is checked out. Create one first.");
  const [chosen, remotes] = await Promise.all([
    runGit(folder, ["for-each-ref", "--format=%(push:remotename)", `refs/heads/${branch}`]),
    runGit(folder, ["remote"]).then((names) => names.split("\n").filter(Boolean)),
  ]);
  const remote = [chosen.trim(), "origin"].find((name) => remotes.includes(name)) ?? remotes[0];
  if (!remote) throw new Error("The repository has no server to push to.");
  const main = await runGit(folder, ["rev-parse", "--abbrev-ref", `refs/remotes/${remote}/HEAD`]).then((name) => name.trim(), () => "");
  if (main ? main === `${remote}/${branch}` : usualMainBranches.has(branch)) {
    throw new Error(`"${branch}" is the main branch, and a push to it may deploy. Create a branch for the changes first.`);
  }
  const url = (await runGit(folder, ["remote", "get-url", "--push", "--", remote])).trim();
  return { branch, remote, remoteUrl: url.replace(/^(\w+:\/\/)[^/@]*@/, "$1") };
}

/** Gives the page on which a pull request is written, "" where the server names none. */
export async function pushBranch(folder: string, { branch, remote }: { branch: string; remote: string }): Promise<string> {
  const ref = `refs/heads/${branch}`;
  const told = await runGit(
    folder,
    ["push", "--set-upstream", "--no-follow-tags", "--no-signed", "--recurse-submodules=no", "--receive-pack=git-receive-pack", "--", remote, `${ref}:${ref}`],
    { env: await serverSettings(folder), limitMs: longestPushMs, withMessages: true, needsNoFilters: true },
  );
  const said = told.split("\n").filter((line) => line.startsWith("remote:")).join("\n");
  return webAddressesIn(said).find((address) => pullRequestPage.test(new URL(address).pathname)) ?? "";
}

/**
 * Nobody sits at the host's terminal to answer a question. And a repository from elsewhere may name programs for signing in: only
 * those run that the owner has set for all of his.
 */
async function serverSettings(folder: string): Promise<NodeJS.ProcessEnv> {
  const { GIT_SSH_COMMAND: command, GIT_SSH: program, GIT_ASKPASS: asking } = process.env;
  const settings = await readSettings(folder, "^(core\\.(sshcommand|askpass)|credential\\..*)$");
  const owners = settings.filter(({ isOfFolder }) => !isOfFolder);
  const lastOf = (key: string, all = owners) => all.findLast((setting) => setting.key === key)?.value;
  const ofFolder = lastOf("core.sshcommand", settings.filter(({ value }) => onlyPicksKey.test(value)));
  return {
    GIT_ALLOW_PROTOCOL: "https:ssh", GIT_TERMINAL_PROMPT: "0",
    GIT_SSH_COMMAND: command ?? ofFolder ?? lastOf("core.sshcommand") ?? (program ? `'${program.replaceAll("'", "'\\''")}'` : usualSsh),
    GIT_ASKPASS: asking ?? lastOf("core.askpass") ?? "",
    // An empty one takes back all before it.
    ...withSettings([{ key: "credential.helper", value: "" }, ...owners.filter(({ key }) => key.endsWith(".helper"))]),
  };
}
