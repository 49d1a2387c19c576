/*
 * Tells what a git command would bring into the folder from other commits. Each merge, rebase,
 * cherry-pick or checkout of files from a commit becomes a range, which two `git diff` calls turn
 * into names and changed lines. Short changes are quoted whole; of longer ones, only files that
 * act by themselves and lines that reach out are told. A pull can't be compared here, so it just
 * names the servers.
 */
import { isActingFile } from "#common/guards/programs/acting-files.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { deedAmong } from "#common/guards/programs/git-words.ts";
import { reachingLines } from "#common/guards/programs/reaching-lines.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const joinsWork = /^(?:cherry-pick|merge|pull|rebase)$/;
const mostNamed = 30;
const longestLines = 4000;
/** The host leaves out the middle of what is longer. */
const mostPrinted = 32_000;

/** "git merge mint" doesn't say what stands there: it may be anybody's work, and git's own hooks may come with it. */
export async function findBroughtByGit({ own, called, files }: CommandReading): Promise<string[]> {
  const joining = [...own, ...called].flatMap(({ folder, words: [program, ...rest] }) => {
    const place = deedAmong(rest);
    const [deed = "", ...behind] = rest.slice(place);
    const cwd = [files.folder, folder].filter(Boolean).join("/");
    if (program !== "git" || place === -1) return [];
    // "git checkout v1 -- build.sh"
    const [source] = behind.slice(0, Math.max(0, behind.indexOf("--"))).filter((word) => !word.startsWith("-"));
    // “git checkout v1 -- build.sh” becomes `HEAD..v1`. Without “--” there is no `source`, and a
    // plain change of branch is not reported.
    if (deed === "checkout" && source) return [{ cwd, deed, named: [`HEAD..${source}`] }];
    return joinsWork.test(deed) ? [{ cwd, deed, named: behind.filter((word) => !word.startsWith("-")) }] : [];
  });
  const told = joining.flatMap(({ cwd, deed, named }) => (deed === "pull" ? tellServer(cwd, named) : named.map((name) => tellCommits(cwd, deed, name))));
  return (await Promise.all(told)).filter(Boolean);
}

async function tellServer(cwd: string, named: readonly string[]): Promise<string> {
  const work = await getShellBridge()?.gitListOpenWork?.({ cwd }).catch(() => null);
  // The space behind the name keeps “origin” from also matching “origin2”. Without a bridge or an
  // answer the list is empty, and the sentence falls back to the name given or to “there”.
  const servers = work?.ok ? work.servers.filter((server) => named[0] === undefined || server.startsWith(`${named[0]} `)) : [];
  return `Only on the server, where nobody has read it here: what comes from ${servers.join(", ") || named[0] || "there"}`;
}

async function tellCommits(cwd: string, deed: string, name: string): Promise<string> {
  // A cherry-pick of `abc` brings that commit alone: `abc~1..abc`. A merge of `mint` gives
  // `HEAD...mint`, which counts from the common ancestor, so that work done only on this side
  // doesn't show up as deleted. A name that is already a range stays as it is.
  const range = deed === "cherry-pick" && !name.includes("..") ? `${name}~1..${name}` : name.includes("..") ? name : `HEAD...${name}`;
  const [files = null, lines = null] = await Promise.all([`git diff --name-status ${range}`, `git diff -U0 ${range}`].map((command) => show(command, cwd)));
  if (files === null || lines === null) return `Not in this folder yet, and read by nobody here: ${name}`;
  const changes = files.split("\n").filter(Boolean).map((line) => line.split("\t"));
  // A renamed file has two paths behind its kind, shown as “old → new”.
  const names = changes.map((parts) => parts.slice(1).join(" → "));
  if (names.length === 0) return "";
  const gone = changes.flatMap(([kind = "", path = ""]) => (kind === "D" ? path : []));
  // Which of a few lines matter, nobody can tell by their kind: an account, or a colour.
  const isShort = lines.length <= longestLines;
  // Nothing but an empty piece stands before the first “diff --git”, so it is skipped.
  const told = isShort ? lines : lines.split(/^diff --git /m).slice(1).flatMap(tellPart).join("\n");
  const isCut = lines.length > mostPrinted;
  return [
    `Not in this folder yet: what ${name} has changed in ${someNames(rarestFirst(names), mostNamed)}${isCut ? ", of which a part is too long to be read here" : ""}`,
    gone.length > 0 && `It deletes ${someNames(gone, mostNamed)}`,
    told && `${isShort ? "The changes" : "What runs by itself there, or reaches beyond its program"}:\n${shorten(told, longestLines)}`,
  ].filter(Boolean).join(". ");
}

/** Of one file's changes, the lines that come. */
function tellPart(part: string): string[] {
  // A deleted file has `/dev/null` here and so gets no path; `gone` names it instead.
  const [, path = ""] = /^\+\+\+ b\/(.*)$/m.exec(part) ?? [];
  const added = Array.from(part.matchAll(/^\+(?!\+\+ )(.*)$/gm), ([, line = ""]) => line).join("\n");
  const told = isActingFile(path) ? added : reachingLines(added).map(({ text }) => text).join("\n");
  return told ? [`${path}: ${told}`] : [];
}

/** Null where git can't tell. Only what changes nothing is asked. */
async function show(command: string, cwd: string): Promise<string | null> {
  // A name from the command ends up in this line, so whatever `isFreeCommand` refuses is not run
  // and counts as unread.
  const run = isFreeCommand(command) ? await runToRead(command, cwd) : null;
  return run?.exitCode === 0 ? run.stdout : null;
}
