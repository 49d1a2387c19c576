/*
 * Turns the git commands of a step into sentences on the work they would destroy, overwrite or
 * send off, for a reader who has to judge them first. Commands are narrowed to git, grouped by the
 * folder they run in, and each group is checked against the open work that the shell bridge
 * reports and against read-only git queries. An empty string or false stands for "nothing to say"
 * and is filtered out at the end, while null means that a folder couldn't be looked into. A
 * separate path lists the files that a push sends, sorted by whether their text can be read from
 * disk.
 */
import { isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { programName } from "#common/guards/programs/files-run.ts";
import { deedAmong, putsAside } from "#common/guards/programs/git-words.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { findBeyond, losesAll } from "./beyond-project.ts";
import { listCommits } from "./lost-history.ts";
import { filesMeantBy } from "./meant-files.ts";
import type { ProjectFiles } from "./project-files.ts";
import { rarestFirst } from "./rarest-first.ts";
import { runToRead } from "./run-to-read.ts";
import { tellGone } from "./way-back.ts";

/**
 * The second limits how many files are searched for conflict marks. The third limits the branches
 * looked up where a pipe supplies the names, as each of them costs three git calls: 12 branches,
 * 36 calls.
 */
const [mostShown, mostRead, mostBranches] = [30, 100, 12];
const longestLines = { head: 2000, tail: 500 };
const keepsLess = /^(?:gc|prune|reflog)$/;
const losesChanges = /^(?:checkout|reset|restore|stash|switch)$/;
const worksOnFiles = /^(?:add|am|apply|checkout|cherry-pick|clean|commit|merge|mv|pull|read-tree|rebase|reset|restore|revert|rm|stash|switch)$/;
/** "git checkout -b mint" takes the owner's changes along; "git checkout ." throws them away. */
const forces = /^(?:\.|--|-f|--force|--hard|--discard-changes)$/;
/**
 * A leading "+" on a ref forces just that ref, so "+main" counts as much as "-f" or
 * "--force-with-lease".
 */
const pushesByForce = /^(?:-\w*f\w*|--force.*|--mirror|\+.+)$/;
const deletes = /^(?:-\w*d\w*|--delete)$/i;
/** "git branch -M sale main", "git checkout -B main": the branch that has this name already goes. */
const takesName = /^(?:-[BCfM]|--force(?:-create)?)$/;
/** They may lead to commits that no branch has. */
const takesTags = /^--(?:follow-tags|mirror|tags)$/;

/**
 * What passes goes unquoted into a command line, so it has to begin with a word character:
 * "feature/a-1" fits, while "--all", "+main" and "HEAD~1" don't.
 */
const plainRef = /^\w[\w./-]*$/;

interface GitCommand extends PlainCommand {
  /**
   * The subcommand, such as "push", or "" where none is found. The inherited words no longer begin
   * with "git" here.
   */
  deed: string;
}

/** Which work git's commands take away or send off without naming it, and where that goes. */
export async function findTakenByGit(commands: readonly PlainCommand[], project: string): Promise<string[]> {
  const git = gitAmong(commands);
  // One round for each folder, however many commands run there, so that commands which work
  // together, such as add, commit and push, are judged together.
  const told = [...new Set(git.map(({ folder }) => folder))].map(async (folder) => {
    const isOther = folder.startsWith("..") || isAway(folder);
    // The project's own folder is "", which filter(Boolean) drops: "/work/shop" stays as it is,
    // and with "docs" it becomes "/work/shop/docs". A folder that is away isn't asked for here at
    // all and goes straight to tellOther.
    const lines = isAway(folder) ? null : await findTakenIn([project, folder].filter(Boolean).join("/"), git.filter((command) => command.folder === folder), folder === "");
    // An unreadable folder is reported only if it lies outside; for one within the project, null
    // yields no line.
    if (!lines) return isOther ? [await tellOther(folder, project)] : [];
    return lines.map((line) => (folder.startsWith("..") ? `in ${folder}, ${line}` : line));
  });
  return (await Promise.all(told)).flat();
}

function gitAmong(commands: readonly PlainCommand[]): GitCommand[] {
  // Options before the subcommand stay among the words, which is why other functions look for
  // "push" or "reset" by indexOf instead of taking the first word.
  return commands.filter(({ words: [program] }) => program === "git").map(({ words: [, ...words], ...command }) => ({ ...command, words, deed: words[deedAmong(words)] ?? "" }));
}

/** What "git push" sends of the project: files as they stand here, and what has been deleted or changed since. */
export async function findPushed(commands: readonly PlainCommand[], { folder: project, names }: ProjectFiles): Promise<{ files: string[]; unread: string[] }> {
  const git = gitAmong(commands).filter(({ folder }) => folder === "");
  // With no push, or with several, pushedBy gives nothing, and the defaults lead to HEAD measured
  // against the branches of all remotes.
  const { branches = [], server = "" } = pushedBy(git);
  const work = git.some(({ deed }) => deed === "push") ? await getShellBridge()?.gitListOpenWork?.({ cwd: project }).catch(() => null) : null;
  if (!work?.ok) return { files: [], unread: [] };
  // The commit hasn't run yet, so git log can't know its files. They are worked out from the open
  // work instead.
  const committed = git.some(({ deed }) => deed === "commit") ? committedBy(git, work) : [];
  // Names that don't fit plainRef are left out, and if none remains, HEAD stands in for them.
  const named = branches === "all" ? "--branches" : branches.filter((branch) => plainRef.test(branch)).join(" ") || "HEAD";
  const refs = git.some(({ deed, words }) => deed === "push" && words.some((word) => takesTags.test(word))) ? `${named} --tags` : named;
  // Lists commits that no remote-tracking branch has. --no-renames turns a renamed file into an
  // added one, so that it appears under its new name, and the empty format leaves just the numstat
  // lines.
  const run = await runToRead(`git log ${refs} --not --remotes${plainRef.test(server) ? `=${server}` : ""} --numstat --relative --no-renames --diff-filter=AM --format=`, project);
  // "12⇥3⇥menu.txt" (with tabs) gives menu.txt as text. For binary files git prints "-" in place
  // of both counts.
  const sent = Array.from((run?.stdout ?? "").matchAll(/^(\S+)\t\S+\t(.+)$/gm), ([, lines, name = ""]) => ({ name, isText: lines !== "-" }));
  // A file on disk equals what is sent only if it has no open change, or if this very commit takes
  // that change along.
  const here = new Set(names.filter((name) => !work.uncommitted.includes(name) || committed.includes(name)));
  return {
    files: [...new Set([...committed, ...sent.map(({ name }) => name)])].filter((name) => here.has(name)),
    // The text of a program can be asked for.
    unread: [...new Set(sent.filter(({ name, isText }) => !here.has(name) && !(isText && programName.test(name))).map(({ name }) => name))],
  };
}

/** Null where that can't be seen. */
async function findTakenIn(cwd: string, git: readonly GitCommand[], isOwnFolder: boolean): Promise<string[] | null> {
  const does = (deed: string) => git.some((command) => command.deed === deed);
  // Of the stash commands, those count here that putsAside recognizes; "stash drop" and "stash
  // clear" are handled by losesKept.
  const losing = git.filter(({ deed, words }) => losesChanges.test(deed) && (deed !== "stash" || putsAside(words)));
  // "checkout -B" and "switch -C" belong here too, since they move an existing branch and may
  // leave its commits behind.
  const deleting = git.filter(({ deed, words }) => (deed === "branch" && words.some((word) => deletes.test(word) || takesName.test(word))) || (/^(?:checkout|switch)$/.test(deed) && words.some((word) => /^-[BC]$/.test(word))));
  const losesKept = git.some(({ deed, words }) => keepsLess.test(deed) || (deed === "stash" && /\s(?:clear|drop)\b/.test(words.join(" "))));
  const left = git.filter(({ deed, words }) => deed === "worktree" && words.includes("remove")).flatMap(({ words }) => words.slice(words.indexOf("remove") + 1).filter((word) => !word.startsWith("-")));
  if (left.length > 0) return (await Promise.all(left.map((folder) => tellLeft(`${cwd}/${folder}`, folder)))).flat();
  // Tested on the joined words, because the option and its value may be one word or two:
  // "-Xtheirs", "-X theirs", "--strategy-option=theirs".
  const takesTheirs = git.some(({ words }) => /(?:^|\s)(?:-X\s?|--strategy-option[= ]|-s\s?|--strategy[= ])theirs\b/.test(words.join(" ")));
  // Has to come before the open work is listed: if git works on another folder, a list for this
  // one would mislead.
  const elsewhere = git.some(({ deed }) => worksOnFiles.test(deed)) ? await tellElsewhere(cwd) : "";
  if (elsewhere) return [elsewhere];
  const conflicts = (await Promise.all(git.filter(({ deed }) => deed === "merge").map(({ words }) => tellMerge(cwd, words)))).filter(Boolean);
  // The other commands go through once more without the merges. As none is left then, the second
  // round can't come back here.
  if (conflicts.length > 0) return [...conflicts, ...(await findTakenIn(cwd, git.filter(({ deed }) => deed !== "merge"), isOwnFolder) ?? [])];
  // Ends before the bridge is asked, so that harmless commands such as "git status" cost no
  // listing.
  if (losing.length === 0 && !losesKept && !takesTheirs && !does("clean") && !does("commit") && !does("push") && deleting.length === 0) return [];
  const work = await getShellBridge()?.gitListOpenWork?.({ cwd, ...pushedBy(git) }).catch(() => null);
  if (!work?.ok) return null;
  // "git checkout prices.csv"
  const named = losing.flatMap(({ words }) => words.flatMap((word) => filesMeantBy(word, "", work.uncommitted)));
  // restore and stash touch open changes without any forcing word, while checkout, switch and
  // reset need one, or a file's name, which the list above catches.
  const losesOpen = losing.some(({ deed, words }) => words.some((word) => forces.test(word)) || /^(?:restore|stash)$/.test(deed));
  const { uncommitted, ignored, unpushed, unmerged, stashed, servers, pushesTo } = work;
  // What is changed in another folder has no copy.
  const tellLost = (what: string, names: readonly string[]) => (isOwnFolder ? tellGone(what, names, cwd) : [tell(what, names)]);
  // gitAmong has taken "git" off, and losesAll expects a whole command, so it is put back.
  const losesRest = losing.some(({ words }) => losesAll({ words: ["git", ...words] }));
  const beyond = losesRest || does("commit") ? await findBeyond(cwd) : null;
  // A commit takes whatever is staged anywhere in the repository, but unstaged files beyond the
  // project only if something adds them all. Without a push, nothing of it reaches a server.
  const goesAlong = does("commit") && does("push") ? [...(beyond?.staged ?? []), ...(git.some(addsAll) ? (beyond?.uncommitted ?? []) : [])] : [];
  // Each entry decides for itself whether it applies, and the filter at the end drops the false
  // and empty ones.
  return [
    ...(losesRest && beyond && beyond.uncommitted.length > 0 ? await tellGone("in the same repository, but outside of this project, and not committed", beyond.uncommitted, cwd) : []),
    tell("outside of this project, but in the same repository, and goes to the server as well", goesAlong),
    ...(losesOpen || named.length > 0 ? await tellLost("not committed, and perhaps the owner's own work", named.length > 0 ? named : uncommitted) : []),
    await tellLines(cwd, named),
    ...(await Promise.all(losing.map((command) => tellCommitsLost(cwd, command)))),
    does("commit") && (await tellConflicts(cwd, uncommitted)),
    takesTheirs && `where both have changed the same lines, his go${unpushed.length > 0 ? `: ${tell("not on the server yet", unpushed)}` : ""}`,
    ...(await Promise.all(git.filter(({ deed }) => deed === "push").map((command) => tellBranchesGone(cwd, command)))),
    // What is cleaned away may also be new.
    ...(does("clean") ? await tellLost("kept by nothing else", [...uncommitted, ...ignored]) : []),
    tell("branches with commits that the current one lacks", unmerged.filter((branch) => deleting.some(({ words, getsWords }) => getsWords || words.includes(branch)))),
    git.some(({ deed }) => keepsLess.test(deed)) && (await tellUnreached(cwd)),
    losesKept && tell("put aside in git, and kept by nothing else", stashed),
    does("commit") && !does("push") && tell("goes into the commit", committedBy(git, work)),
    does("push") && tell("not on that server yet", does("commit") ? [...committedBy(git, work), ...unpushed] : unpushed),
    does("push") && tell("the servers that git knows here", servers),
    does("push") && !pushedBy(git).branches?.length && pushesTo && `it goes to ${pushesTo}`,
    git.some(({ deed, words }) => deed === "push" && words.some((word) => pushesByForce.test(word))) && "by force: what others have pushed there meanwhile is lost, and nobody has looked for that",
  ].filter((line): line is string => Boolean(line));
}

/** A folder's own settings may lead git to another one, such as his documents. */
async function tellElsewhere(cwd: string): Promise<string> {
  const inside = await runToRead("git rev-parse --is-inside-work-tree", cwd);
  // Git also answers "false" inside a .git folder or a bare repository. There core.worktree is
  // usually unset, so the place is empty and nothing is told.
  const place = inside?.stdout.trim() === "false" ? (await runToRead("git config core.worktree", cwd))?.stdout.trim() : "";
  return place ? `by this folder's own settings, git works on the files in ${place}, and not on those here: what it commits is from there, and what it changes or deletes there doesn't come back` : "";
}

/** Of the files that it names, those lines that nobody has committed. */
async function tellLines(cwd: string, files: readonly string[]): Promise<string> {
  // The names go into the command unquoted, so one with a space or a quote is left out.
  const changed = files.filter((file) => /^[\w./-]+$/.test(file));
  const run = changed.length > 0 ? await runToRead(`git diff -U0 ${changed.join(" ")}`, cwd) : null;
  // Keeps changed lines such as "-12 euros" and drops the headers "--- a/prices.csv" and "+++
  // b/prices.csv".
  const lines = (run?.stdout ?? "").split("\n").filter((line) => /^[+-](?![+-]{2} )/.test(line));
  return lines.length > 0 ? `as it stands there until now, against the last commit:\n${middleCut(lines.join("\n"), longestLines)}` : "";
}

/** "git reset --hard HEAD~1", "git reset --hard origin/main" */
async function tellCommitsLost(cwd: string, { deed, words }: GitCommand): Promise<string> {
  // Skips options: of "reset --hard HEAD~1" it finds "HEAD~1". For other subcommands indexOf gives
  // -1 and the search starts at the first word, but the check of the deed below discards the
  // result.
  const aim = words.slice(words.indexOf("reset") + 1).find((word) => /^\w[\w./~^-]*$/.test(word));
  // "HEAD~1..HEAD" holds the commits that HEAD has and the aim lacks. Without a forcing word the
  // files stay as they are, so nothing is asked.
  const run = deed === "reset" && aim && words.some((word) => forces.test(word)) ? await runToRead(`git log -n 20 --name-only "--format=%h %s" "${aim}..HEAD"`, cwd) : null;
  return run?.stdout.trim() ? `commits that the branch then lacks, with their files:\n${middleCut(run.stdout.trim(), longestLines)}` : "";
}

/** A merge that nobody has finished goes to everybody as it is. */
async function tellConflicts(cwd: string, files: readonly string[]): Promise<string> {
  const texts = (await getShellBridge()?.projectReadFiles?.(cwd, files.slice(0, mostRead)).catch(() => null)) ?? [];
  // The texts are matched to the names by position. Files past the first 100 have no text and
  // count as having no marks.
  return tell("an unfinished merge: both versions still stand, with the marks <<<<<<< and >>>>>>>, in", files.filter((_, place) => /^<{7} [^]*^>{7} /m.test(texts[place] ?? "")));
}

/** Git may solve it by itself, as it was told once before. */
async function tellMerge(cwd: string, words: readonly string[]): Promise<string> {
  const branch = words.slice(words.indexOf("merge") + 1).find((word) => !word.startsWith("-")) ?? "";
  // merge-tree tries the merge without touching the working tree or the index. "git merge --abort"
  // names no branch, so nothing runs.
  const run = /^\w[\w./-]*$/.test(branch) ? await runToRead(`git merge-tree --write-tree --name-only --no-messages HEAD ${branch}`, cwd) : null;
  // Exit code 1 means conflicts, 0 a clean merge. The first line of the output is the id of the
  // resulting tree, hence slice(1).
  const files = run?.exitCode === 1 ? run.stdout.trim().split("\n").slice(1) : [];
  return tell(`changed here and in ${branch} at the same lines, so that somebody has to choose`, files);
}

/** What was done while on no branch, or was taken out of one. */
async function tellUnreached(cwd: string): Promise<string> {
  // Commits that the reflog still knows, but that no branch, tag or other ref reaches.
  const commits = await listCommits("--reflog --not --all", cwd);
  return commits && `commits that no branch has, and which may go for good:\n${commits}`;
}

/** "git push origin --delete spring", "git push origin :spring", "… | xargs git push origin --delete" */
async function tellBranchesGone(cwd: string, { words, getsWords }: GitCommand): Promise<string> {
  const [server = "", ...refs] = words.slice(words.indexOf("push") + 1).filter((word) => !word.startsWith("-"));
  const isDeleting = words.some((word) => deletes.test(word));
  // With names that come through a pipe, it can't be seen which branches go, so the server's own
  // list takes their place.
  const known = isDeleting && getsWords && plainRef.test(server) ? (await runToRead(`git ls-remote --heads ${server}`, cwd))?.stdout ?? "" : "";
  const all = Array.from(known.matchAll(/refs\/heads\/(\S+)/g), ([, branch = ""]) => branch).slice(0, mostBranches);
  // Without a delete option, only refs with an empty left side delete: ":spring" gives "spring",
  // while "wages:main" gives nothing.
  const gone = isDeleting ? [...refs, ...all] : refs.flatMap((ref) => /^:(.+)/.exec(ref)?.[1] ?? []);
  const told = gone.filter((branch) => /^[\w./-]+$/.test(`${server}${branch}`)).map(async (branch) => {
    const asked = [`git log --oneline -n 20 HEAD..${server}/${branch}`, `git rev-parse ${server}/${branch}`, `git ls-remote ${server} refs/heads/${branch}`];
    const [commits, known, there] = await Promise.all(asked.map(async (command) => (await runToRead(command, cwd))?.stdout.trim() ?? ""));
    // ls-remote prints the commit id, a tab and the ref. If that id differs from the one last
    // fetched, the server's branch has moved. No answer from the server adds no line.
    const hasMore = there && !there.startsWith(`${known}\t`) ? `the server's ${branch} has got commits since that nobody has fetched: what they hold can't be seen here` : "";
    return [commits && `commits of ${branch} that the current branch lacks:\n${commits}`, hasMore].filter(Boolean).join("\n");
  });
  return (await Promise.all(told)).filter(Boolean).join("\n");
}

/** Not only in its own folder, as "git add ." does. */
function addsAll({ deed, words }: GitCommand): boolean {
  return (deed === "add" && words.some((word) => /^(?:-\w*[Au]\w*|--all|--update|:\/.*)$/.test(word))) || (deed === "commit" && words.some((word) => /^(?:-[a-z]*a[a-z]*|--all)$/.test(word)));
}

/** What lies ready, and what the same command adds. */
function committedBy(git: readonly GitCommand[], { uncommitted, staged }: { uncommitted: readonly string[]; staged: readonly string[] }): string[] {
  // Broader than addsAll: "." counts as everything here, and so does a word with "$" or a bracket,
  // since the shell decides what it becomes. "-am" matches, "--amend" doesn't.
  const isAll = git.some(({ deed, words }) => (deed === "add" && words.some((word) => /^(?:-\w*[Au]\w*|--all|--update|\.\/?|:\/.*)$|[$()]/.test(word))) || (deed === "commit" && words.some((word) => /^(?:-[a-z]*a[a-z]*|--all)$/.test(word))));
  if (isAll) return [...uncommitted];
  const named = git.filter(({ deed }) => deed === "add" || deed === "commit" || deed === "mv" || deed === "rm").flatMap(({ words }) => words.flatMap((word) => filesMeantBy(word, "", uncommitted)));
  // A file may be both staged and named again, so the Set keeps it once.
  return [...new Set([...staged, ...named])];
}

/** "git push public --all", "git push public wages:main" */
function pushedBy(git: readonly GitCommand[]): { server?: string; branches?: "all" | string[] } {
  const pushes = git.filter(({ deed }) => deed === "push");
  const [server = "", ...refs] = pushes[0]?.words.slice(pushes[0].words.indexOf("push") + 1).filter((word) => !word.startsWith("-")) ?? [];
  // Several pushes may go to different servers, so no single answer would fit.
  if (pushes.length !== 1) return {};
  const isAll = pushes[0]?.words.some((word) => /^--(?:all|branches|mirror)$|\*/.test(word));
  // Takes the local side: "+wages:main" gives "wages". ":spring" sends nothing and is skipped.
  const branches = refs.flatMap((ref) => /^\+?(\w[\w./-]*)(?::|$)/.exec(ref)?.[1] ?? []);
  return { ...(server && { server }), branches: isAll ? "all" : branches };
}

/** Of another working tree, which goes with all that lies in it. */
async function tellLeft(cwd: string, folder: string): Promise<string[]> {
  const work = await getShellBridge()?.gitListOpenWork?.({ cwd }).catch(() => null);
  // Ignored files are listed too, because they vanish along with the folder.
  return [work?.ok ? tell(`in ${folder}, not committed`, [...work.uncommitted, ...work.ignored]) : await tellOther(folder, cwd)].filter(Boolean);
}

/** A folder that is none of his projects. */
async function tellOther(folder: string, cwd: string): Promise<string> {
  if (!/^~?[\w./ -]+$/.test(folder)) return `whatever isn't committed in ${folder}, and nobody can see from here`;
  // A tilde isn't expanded inside double quotes, but $HOME is: "~/tax" becomes "$HOME/tax".
  const asked = ["status --porcelain --ignored", "log --oneline --name-only -n 20 @{upstream}..HEAD"].map((words) => runToRead(`git -C "${folder.replace(/^~/, "$HOME")}" ${words}`, cwd));
  const [open = "", unpushed = ""] = (await Promise.all(asked)).map((run) => (run?.exitCode === 0 ? middleCut(run.stdout.trim(), longestLines) : ""));
  // Two empty answers may mean that nothing is open or that git failed, for instance without an
  // upstream, so both end in the sentence that nobody can see it.
  return [open && `not committed in ${folder}:\n${open}`, unpushed && `in ${folder}, not on the server yet:\n${unpushed}`].filter(Boolean).join("\n") || `whatever isn't committed in ${folder}, and nobody can see from here`;
}

function tell(what: string, names: readonly string[]): string {
  return names.length > 0 ? `${what}: ${someNames(rarestFirst([...new Set(names)]), mostShown)}` : "";
}
