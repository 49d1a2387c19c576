import { bringingOf, foreignAddress, type Bringing } from "#common/guards/programs/brings-files.ts";
import { isProgram, programName } from "#common/guards/programs/files-run.ts";
import { isContent } from "#common/guards/programs/folders-searched.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { projectOfStep } from "../commands/project-of-step.ts";
import { readingOf, type CommandReading } from "../commands/read-command.ts";
import type { ToolStep } from "../tool-step.ts";

const mostNamed = 3;
const longestName = 60;

type Work = Extract<Bringing, { from: "git" }>;
export type Following = Pick<ToolStep, "action" | "task" | "isOwners" | "readCommand">;

/** By which way something comes from others: the command, or whose branch it is. */
interface Way {
  from: Bringing["from"];
  way: string;
}

/**
 * To be called before a step runs. Gives what notes afterwards that it has brought files of others into the project, which changes `files`; null where
 * it can't.
 */
export async function followComingFiles(step: Following): Promise<((files: readonly string[] | null) => Promise<void>) | null> {
  const line = actionText(step.action, "command");
  const project = step.isOwners || isFreeCommand(line) ? null : projectOfStep(step);
  const reading = project?.programs ? await readingOf(step) : null;
  if (!project || !reading) return null;
  const coming: Bringing[] = reading.own.flatMap((command) => bringingOf(command) ?? []).filter((one) => !(one.from === "outside" && one.isElsewhere));
  if (runsFetchingFile(reading)) coming.push({ from: "unknown" });
  const strange = await findWays(coming, line, project);
  if (strange.length === 0) return null;
  const comes = (...from: Bringing["from"][]) => strange.some((one) => from.includes(one.from));
  return async (changed) => {
    // A picture runs nothing.
    const files = changed?.filter((file) => !file.startsWith("..") && !isContent(file)) ?? null;
    const way = [...new Set(strange.map((one) => one.way))].join(" and ");
    // A program that nobody knows may have drawn a picture, or counted something.
    const come = comes("git", "outside", "print") ? files : files?.filter(isProgram);
    if (come && come.length > 0) await projectHub.noteBroughtFiles(project.id, `${come.length} ${come.length === 1 ? "file" : "files"} that came with ${way}: ${namesInShort(come)}`);
    // An archive may lie where no changes are kept.
    else if ((comes("outside") && !(files && copiesOnlyContent(reading))) || (files === null && comes("git"))) await projectHub.noteBroughtFiles(project.id, `What came with ${way}`);
  };
}

/** None for what is the owner's and his team's own. */
export async function findWays(coming: readonly Bringing[], line: string, project: ProjectRecord): Promise<Way[]> {
  const ways = await Promise.all(coming.map(async (one) => ({ from: one.from, way: one.from === "git" ? await nameOthersWork(one, project) : `“${shorten(oneLine(line), longestName)}”` })));
  return ways.filter(({ way }) => way !== "");
}

/** "cp ~/Downloads/prices.csv .", and what a loop moves within the project: all that has come is known by then. */
function copiesOnlyContent({ own }: CommandReading): boolean {
  return own.filter(bringingOf).every(({ words: [program = "", ...rest] }) => (
    factsOf(program).brings === "copies" && rest.filter((word) => !word.startsWith("-")).slice(0, -1).every((word) => isContent(word) || /^\$\w+$/.test(word))
  ));
}

/** "node get-icons.js", and the file names somebody's server. */
export function runsFetchingFile({ own, run }: Pick<CommandReading, "own" | "run">): boolean {
  return own.some(({ words: [program = ""] }) => factsOf(program).interprets) && run.some(({ path, text }) => programName.test(path) && foreignAddress.test(text));
}

/** Others have chosen them, and the owner reads them beside a button. */
function namesInShort(names: readonly string[]): string {
  return someNames(names.map((name) => middleCut(name, { head: 10, tail: 30, note: () => "…" })), mostNamed);
}

/** Whose work git would lay out here: "“origin/mint” (by Tom)". "" for the owner's and his agent's own, and for what his team's server has for his usual branch. */
export async function nameOthersWork({ folder, deed, refs }: Work, project: ProjectRecord): Promise<string> {
  const { gitReadSource: readSource, gitFindOthersWork: findWork } = getShellBridge() ?? {};
  const cwd = [project.path, folder].filter(Boolean).join("/");
  const source = await readSource?.({ cwd }).catch(() => null);
  const upstream = source?.ok && project.programs?.sources.includes(sourceIn(source)) ? source.upstream : "";
  if (deed === "pull") {
    const isUsual = upstream !== "" && (refs.length === 0 || upstream === refs.join("/") || (refs.length === 1 && upstream.startsWith(`${refs[0]}/`)));
    return isUsual ? "" : `“${refs.join("/") || (source?.ok && source.upstream) || "git pull"}”`;
  }
  // What only the shell knows may be anybody's.
  const unknown = refs.find((ref) => /[$`]/.test(ref));
  if (unknown) return `“${unknown}”`;
  const found = refs.length > 0 ? await findWork?.({ cwd, names: [...refs], known: upstream ? [upstream] : [] }).catch(() => null) : null;
  return found?.ok && found.commits > 0 ? `“${refs.join(" ")}” (by ${namesInShort(found.authors)})` : "";
}

/** As an agreed project keeps it. */
export function sourceIn({ upstream, server }: { upstream: string; server: string }): string {
  return upstream && server ? `${upstream} ${server}` : "";
}
