import { execFile } from "node:child_process";
import { devNull } from "node:os";

/** Without them git would run programs that a file of the folder names, and the owner's hooks. */
const runsNothing = ["-c", "core.fsmonitor=false", "-c", "safe.bareRepository=explicit", "-c", `core.hooksPath=${devNull}`];
/** Nor is anything fetched, which is the work of programs too. */
const fetchesNothing = { GIT_NO_LAZY_FETCH: "1", GIT_ALLOW_PROTOCOL: "none" };
/** Nor do programs show the changes, or git go into each submodule, and by the settings there. */
const showsPlainly = ["--no-ext-diff", "--no-textconv", "--no-color", "--ignore-submodules=dirty"];
const scopeOfFolder = /^(?:local|worktree)$/;
/** They look at no file's text, which filters are for. */
const readsNoText = new Set(["version", "rev-parse", "config", "for-each-ref", "update-ref", "commit-tree", "check-attr", "check-ignore", "branch"]);

interface GitInput {
  env?: NodeJS.ProcessEnv;
  input?: string;
  /** For other commands that look at no text, and for repositories whose attributes allow no filter. */
  needsNoFilters?: boolean;
  /** For what asks a server: it may never answer. */
  limitMs?: number;
  /** Gives also what git tells on the way, as servers do. */
  withMessages?: boolean;
}

/** What git prints. Rejects with git's own words. */
export async function runGit(folder: string, args: readonly string[], more: GitInput = {}): Promise<string> {
  const [command = "", ...others] = args;
  const safeArgs = command === "diff" || command === "log" ? [command, ...showsPlainly, ...others] : args;
  const filters = more.needsNoFilters || readsNoText.has(command) ? {} : await filtersOfOwner(folder);
  return run(folder, safeArgs, { ...more, env: { ...more.env, ...filters } });
}

function run(folder: string, args: readonly string[], more: GitInput): Promise<string> {
  // Without optional locks, git doesn't refresh its index on the way.
  const env = { ...process.env, GIT_OPTIONAL_LOCKS: "0", ...fetchesNothing, ...more.env };
  return new Promise((resolve, reject) => {
    const options = { cwd: folder, env, maxBuffer: 64 * 1024 * 1024, windowsHide: true };
    const git = execFile("git", [...runsNothing, ...args], options, (error, stdout, stderr) => {
      clearTimeout(timer);
      // A comparison of two files ends with 1 when they differ.
      if (!error || (error.code === 1 && args.includes("--no-index"))) resolve(more.withMessages ? stdout + stderr : stdout);
      else reject(new Error(error.code === "ENOENT" ? "Git isn't installed on this computer." : stderr.trim() || error.message));
    });
    const timer = more.limitMs === undefined ? undefined : setTimeout(() => {
      git.kill();
      // Programs that git has started may take their time.
      reject(new Error(`Git had not finished after ${Math.round(Number(more.limitMs) / 60_000)} minutes.`));
    }, more.limitMs);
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
  const listed = await run(folder, ["config", "--show-scope", "-z", "--get-regexp", pattern], {}).catch(() => "");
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

/** Settings that leave of the folder's filters only what the owner has set for all his repositories. */
async function filtersOfOwner(folder: string): Promise<NodeJS.ProcessEnv> {
  const filters = await readSettings(folder, "^filter\\.");
  const owners = new Map(filters.filter(({ isOfFolder }) => !isOfFolder).map(({ key, value }) => [key, value]));
  const own = new Set(filters.filter(({ isOfFolder }) => isOfFolder).map(({ key }) => key));
  // What is required may not be missing.
  return withSettings([...own].map((key) => ({ key, value: owners.get(key) ?? (key.endsWith(".required") ? "false" : "") })));
}

/** Of a list that git wrote with `-z`. */
export function namesIn(output: string): string[] {
  return output.split("\0").filter(Boolean);
}
