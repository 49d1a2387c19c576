import { execFile } from "node:child_process";
import { devNull } from "node:os";
import { findProgram, findSystemProgram } from "../programs/find-program.ts";
import { refusePipes } from "./refuse-pipes.ts";
import { followGit } from "./running-git.ts";

/** Without them git would run programs that a file of the folder names, and the owner's hooks. */
const quietSettings = ["core.fsmonitor=false", "safe.bareRepository=explicit", `core.hooksPath=${devNull}`, "status.submoduleSummary=false", "diff.ignoreSubmodules=dirty"];
const runsNothing = quietSettings.flatMap((setting) => ["-c", setting]);
/** Git may ask a server, but by no program that an address names. */
export const usualProtocols = { GIT_ALLOW_PROTOCOL: "file:git:http:https:ssh" };
/** Nor is anything fetched, which is the work of programs too. */
const fetchesNothing = { GIT_NO_LAZY_FETCH: "1", GIT_ALLOW_PROTOCOL: "none" };
/** A folder may have a harmless commit shown in the place of one that a push would send. */
const showsWhatIs = { GIT_NO_REPLACE_OBJECTS: "1" };
/** "Übersicht.md", and not "\303\234bersicht.md": people read it, and models. */
const tellsNames = ["-c", "core.quotePath=false"];
/** Programs don't show the changes, nor does git go into each submodule, and by the settings there. */
const showsPlainly = ["--no-ext-diff", "--no-textconv", "--no-color", "--ignore-submodules=dirty", "--submodule=short"];
const safeSwitches = new Map([
  ["diff", showsPlainly],
  // Signatures are checked by a program, also where a format only names them.
  ["log", [...showsPlainly, "--no-show-signature", "--pretty=medium"]],
  ["show", [...showsPlainly, "--no-show-signature", "--pretty=medium"]],
  ["status", ["--ignore-submodules=dirty"]],
]);
const scopeOfFolder = /^(?:local|worktree)$/;
/** They look at no file's text, which filters are for. */
const readsNoText = new Set([
  "version", "rev-parse", "config", "for-each-ref", "update-ref", "commit-tree", "check-attr", "check-ignore", "branch",
  "symbolic-ref", "merge-base", "ls-tree", "write-tree", "var",
]);

/** Somewhere in the folder may be a pipe that git waits for. */
const usualLimitMs = 5 * 60_000;

interface GitInput {
  env?: NodeJS.ProcessEnv;
  input?: string;
  /** For other commands that look at no text, and for repositories whose attributes allow no filter. */
  needsNoFilters?: boolean;
  /** For what may take longer than work on the disk does, as a server's answer. */
  limitMs?: number;
  /** Gives also what git tells on the way, as servers do. */
  withMessages?: boolean;
}

/** In git's own words. */
export class GitError extends Error {
  /** What it had printed until then, such as the files that don't go together. */
  readonly output: string;
  readonly exitCode: unknown;

  constructor(message: string, { output, exitCode }: { output: string; exitCode: unknown }) {
    super(message);
    this.output = output;
    this.exitCode = exitCode;
  }
}

/** What git prints. Rejects with a `GitError`. */
export async function runGit(folder: string, args: readonly string[], more: GitInput = {}): Promise<string> {
  return run(folder, await safeStart(folder, args, more), more);
}

interface GitStart {
  program: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

export function isUnderVersionControl(folder: string): Promise<boolean> {
  return runGit(folder, ["rev-parse", "--git-dir"]).then(() => true, () => false);
}

/** How git starts so that nothing of the folder runs. */
export async function safeStart(folder: string, args: readonly string[], more: GitInput = {}): Promise<GitStart> {
  refusePipes(folder);
  const [command = "", ...others] = args;
  const filters = more.needsNoFilters || readsNoText.has(command) ? {} : await filtersOfOwner(folder);
  return startOf([command, ...(safeSwitches.get(command) ?? []), ...others], { ...more.env, ...filters });
}

/** The surroundings in which a git that a shell starts runs nothing of the folder, either. It asks nobody for a password. */
export async function quietGitIn(folder: string): Promise<NodeJS.ProcessEnv> {
  const quiet = [...quietSettings, "credential.helper="].map((setting) => ({ key: setting.replace(/=.*/, ""), value: setting.replace(/^[^=]*=/, "") }));
  // The repository may name the program that answers for a server, or somebody between the two who gets the password as well. Not all of that can be taken back.
  const ways = await readSettings(folder, String.raw`^(http\.|url\.|core\.gitproxy$|remote\..*\.(uploadpack|vcs|proxy)$)`);
  const protocols = ways.some(({ isOfFolder }) => isOfFolder) ? { GIT_ALLOW_PROTOCOL: "none" } : usualProtocols;
  return { ...withSettings(quiet), ...protocols, GIT_SSH_COMMAND: "ssh", GIT_TERMINAL_PROMPT: "0" };
}

function startOf(args: readonly string[], env: NodeJS.ProcessEnv = {}): GitStart {
  // By its mere name, Windows would look for it in the folder first. And a folder of the project may stand on the owner's path.
  const program = findSystemProgram("git") ?? findProgram(["git"], []);
  if (!program) throw new Error("Git isn't installed on this computer.");
  // Without optional locks, git doesn't refresh its index on the way. What it says is read here as well, so it says it in English.
  return { program, args: [...runsNothing, ...tellsNames, ...args], env: { GIT_OPTIONAL_LOCKS: "0", LANGUAGE: "en", ...fetchesNothing, ...showsWhatIs, ...env } };
}

function run(folder: string, { program, args, env }: GitStart, more: GitInput): Promise<string> {
  const { limitMs = usualLimitMs } = more;
  return new Promise((resolve, reject) => {
    const options = { cwd: folder, env: { ...process.env, ...env }, maxBuffer: 64 * 1024 * 1024, windowsHide: true };
    const git = execFile(program, args, options, (error, stdout, stderr) => {
      clearTimeout(timer);
      // A comparison of two files ends with 1 when they differ.
      if (!error || (error.code === 1 && args.includes("--no-index"))) resolve(more.withMessages ? stdout + stderr : stdout);
      else reject(new GitError(stderr.trim() || error.message, { output: stdout, exitCode: error.code }));
    });
    followGit(git);
    const timer = setTimeout(() => {
      git.kill();
      // Programs that git has started may take their time.
      reject(new Error(`Git had not finished after ${Math.round(limitMs / 60_000)} minutes.`));
    }, limitMs);
    // Git may have ended before it read all of it, and then says why.
    git.stdin?.on("error", () => {}).end(more.input);
  });
}

interface GitSetting {
  key: string;
  value: string;
  /** It stands in the repository itself, where a stranger may have written it. */
  isOfFolder: boolean;
}

/** In git's order: where one counts, it is the last. */
export async function readSettings(folder: string, pattern: string): Promise<GitSetting[]> {
  const listed = await run(folder, startOf(["config", "--show-scope", "-z", "--get-regexp", pattern]), {}).catch(() => "");
  const fields = namesIn(listed);
  return fields.flatMap((field, index) => {
    const [key = "", ...value] = field.split("\n");
    return index % 2 === 0 ? [] : [{ key, value: value.join("\n"), isOfFolder: scopeOfFolder.test(fields[index - 1] ?? "") }];
  });
}

/** What counts for one command, whatever the repository says. */
export function withSettings(settings: readonly Pick<GitSetting, "key" | "value">[]): NodeJS.ProcessEnv {
  const pairs = settings.map(({ key, value }, index) => ({ [`GIT_CONFIG_KEY_${index}`]: key, [`GIT_CONFIG_VALUE_${index}`]: value }));
  return Object.assign({ GIT_CONFIG_COUNT: String(settings.length) }, ...pairs) as NodeJS.ProcessEnv;
}

/** What git does by itself with two versions of a text. Without any driver it would take one of them for the result. */
const usualMerge = "git merge-file %A %O %B";

/** Settings that leave of the folder's filters and merge drivers only what the owner has set for all his repositories. */
async function filtersOfOwner(folder: string): Promise<NodeJS.ProcessEnv> {
  const settings = await readSettings(folder, "^(filter\\.|merge\\..*\\.driver$|core\\.worktree$)");
  const filters = settings.filter(({ key }) => key !== "core.worktree");
  // A repository may name any folder of the computer as the one whose files it compares.
  if (filters.length < settings.length && (await run(folder, startOf(["rev-parse", "--is-inside-work-tree"]), {})).trim() !== "true") {
    throw new Error("The git repository keeps another folder than this one.");
  }
  const owners = new Map(filters.filter(({ isOfFolder }) => !isOfFolder).map(({ key, value }) => [key, value]));
  const own = new Set(filters.filter(({ isOfFolder }) => isOfFolder).map(({ key }) => key));
  return withSettings([...own].map((key) => ({ key, value: owners.get(key) ?? harmlessValue(key) })));
}

function harmlessValue(key: string): string {
  if (key.startsWith("merge.")) return usualMerge;
  // What is required may not be missing.
  return key.endsWith(".required") ? "false" : "";
}

/** Of a list that git wrote with `-z`. */
export function namesIn(output: string): string[] {
  return output.split("\0").filter(Boolean);
}
