import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { deedAmong } from "#common/guards/programs/git-words.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { filesMeantBy } from "./meant-files.ts";
import { rarestFirst } from "./rarest-first.ts";

const mostShown = 30;
const losesChanges = /^(?:checkout|reset|restore|stash|switch)$/;
/** "git checkout -b mint" takes the owner's changes along; "git checkout ." throws them away. */
const forces = /^(?:\.|--|-f|--force|--hard|--discard-changes)$/;
const pushesByForce = /^(?:-\w*f\w*|--force.*|--mirror|\+.+)$/;
const deletes = /^(?:-\w*d\w*|--delete)$/i;

interface GitCommand extends PlainCommand {
  deed: string;
}

/** Which work git's commands take away or send off without naming it, and where that goes. */
export async function findTakenByGit(commands: readonly PlainCommand[], project: string): Promise<string[]> {
  const git = commands.filter(({ words: [program] }) => program === "git").map(({ words: [, ...words], ...command }) => ({ ...command, words, deed: words[deedAmong(words)] ?? "" }));
  const told = [...new Set(git.map(({ folder }) => folder))].map(async (folder) => {
    const lines = await findTakenIn([project, folder].filter(Boolean).join("/"), git.filter((command) => command.folder === folder));
    if (!lines) return folder.startsWith("..") ? [tellUnseen(folder)] : [];
    return lines.map((line) => (folder.startsWith("..") ? `in ${folder}, ${line}` : line));
  });
  return (await Promise.all(told)).flat();
}

/** Null where that can't be seen. */
async function findTakenIn(cwd: string, git: readonly GitCommand[]): Promise<string[] | null> {
  const does = (deed: string) => git.some((command) => command.deed === deed);
  const losesOpen = git.some(({ deed, words }) => losesChanges.test(deed) && (words.some((word) => forces.test(word)) || /^(?:restore|stash)$/.test(deed)));
  const deleting = git.filter(({ deed, words }) => deed === "branch" && words.some((word) => deletes.test(word)));
  const losesKept = git.some(({ deed, words }) => /^(?:gc|prune|reflog)$/.test(deed) || (deed === "stash" && /\s(?:clear|drop)\b/.test(words.join(" "))));
  const left = git.filter(({ deed, words }) => deed === "worktree" && words.includes("remove")).flatMap(({ words }) => words.slice(words.indexOf("remove") + 1).filter((word) => !word.startsWith("-")));
  if (left.length > 0) return (await Promise.all(left.map((folder) => tellLeft(`${cwd}/${folder}`, folder)))).flat();
  if (!losesOpen && !losesKept && !does("clean") && !does("push") && deleting.length === 0) return [];
  const work = await getShellBridge()?.gitListOpenWork?.({ cwd, ...pushedBy(git) }).catch(() => null);
  if (!work?.ok) return null;
  const { uncommitted, ignored, unpushed, unmerged, stashed, servers, pushesTo } = work;
  return [
    losesOpen && tell("not committed, and perhaps the owner's own work", uncommitted),
    // What is cleaned away may also be new.
    does("clean") && tell("kept by nothing else", [...uncommitted, ...ignored]),
    tell("branches with commits that the current one lacks", unmerged.filter((branch) => deleting.some(({ words, getsWords }) => getsWords || words.includes(branch)))),
    losesKept && tell("put aside in git, and kept by nothing else", stashed),
    does("push") && tell("not on that server yet", does("commit") ? [...committedBy(git, work), ...unpushed] : unpushed),
    does("push") && tell("the servers that git knows here", servers),
    does("push") && !pushedBy(git).branches?.length && pushesTo && `it goes to ${pushesTo}`,
    git.some(({ deed, words }) => deed === "push" && words.some((word) => pushesByForce.test(word))) && "by force: what others have pushed there meanwhile is lost, and nobody has looked for that",
  ].filter((line): line is string => Boolean(line));
}

/** What lies ready, and what the same command adds. */
function committedBy(git: readonly GitCommand[], { uncommitted, staged }: { uncommitted: readonly string[]; staged: readonly string[] }): string[] {
  const isAll = git.some(({ deed, words }) => (deed === "add" && words.some((word) => /^(?:-\w*[Au]\w*|--all|--update|\.\/?|:\/.*)$|[$()]/.test(word))) || (deed === "commit" && words.some((word) => /^(?:-[a-z]*a[a-z]*|--all)$/.test(word))));
  if (isAll) return [...uncommitted];
  const named = git.filter(({ deed }) => deed === "add" || deed === "commit" || deed === "mv" || deed === "rm").flatMap(({ words }) => words.flatMap((word) => filesMeantBy(word, "", uncommitted)));
  return [...new Set([...staged, ...named])];
}

/** "git push public --all", "git push public wages:main" */
function pushedBy(git: readonly GitCommand[]): { server?: string; branches?: "all" | string[] } {
  const pushes = git.filter(({ deed }) => deed === "push");
  const [server = "", ...refs] = pushes[0]?.words.slice(pushes[0].words.indexOf("push") + 1).filter((word) => !word.startsWith("-")) ?? [];
  if (pushes.length !== 1) return {};
  const isAll = pushes[0]?.words.some((word) => /^--(?:all|branches|mirror)$|\*/.test(word));
  const branches = refs.flatMap((ref) => /^\+?(\w[\w./-]*)(?::|$)/.exec(ref)?.[1] ?? []);
  return { ...(server && { server }), branches: isAll ? "all" : branches };
}

/** Of another working tree, which goes with all that lies in it. */
async function tellLeft(cwd: string, folder: string): Promise<string[]> {
  const work = await getShellBridge()?.gitListOpenWork?.({ cwd }).catch(() => null);
  return [work?.ok ? tell(`in ${folder}, not committed`, [...work.uncommitted, ...work.ignored]) : tellUnseen(folder)].filter(Boolean);
}

function tellUnseen(folder: string): string {
  return `whatever isn't committed in ${folder}, and nobody can see from here`;
}

function tell(what: string, names: readonly string[]): string {
  return names.length > 0 ? `${what}: ${someNames(rarestFirst([...new Set(names)]), mostShown)}` : "";
}
