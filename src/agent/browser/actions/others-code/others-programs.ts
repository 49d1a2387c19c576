import { bringingOf, takesWhatIsFetched } from "#common/guards/programs/brings-files.ts";
import { inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { filesLoadedBy, programName, programsIn } from "#common/guards/programs/files-run.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { deedAmong } from "#common/guards/programs/git-words.ts";
import { runsOwnCode, runsWhatItReads } from "#common/guards/programs/runs-own-code.ts";
import { someNames } from "#common/text/some-names.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { hasAgreedToPrograms } from "#projects/hub/program-methods.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { projectOfStep } from "../commands/project-of-step.ts";
import { readingOf, type CommandReading } from "../commands/read-command.ts";
import type { ToolStep } from "../tool-step.ts";
import { nameOthersWork, sourceIn } from "./coming-files.ts";

/** A project whose programs a step would run, though others may have written them and the owner hasn't agreed yet. */
export interface OthersPrograms {
  projectId: string;
  name: string;
  /** What has come since his last yes, a line each; empty where he was never asked. */
  brought: readonly string[];
  /** Where all of it comes from, for whoever wants to see that. */
  origin: string;
  /** Where his team's work comes from, as his yes will cover it. */
  sources: readonly string[];
}

export interface RunPrograms {
  othersPrograms?: OthersPrograms | undefined;
  /** It brings files from others, and runs programs at once: nobody could read these before. */
  runsWhatComes?: boolean;
  /** The same with what says which files or records change here, such as an archive or a patch. */
  takesWhatComes?: boolean;
}

const mostNamed = 5;

export async function findRunPrograms(step: Pick<ToolStep, "action" | "task" | "readCommand">): Promise<RunPrograms> {
  if (isFreeCommand(actionText(step.action, "command"))) return {};
  const reading = await readingOf(step);
  if (!reading) return {};
  const project = projectOfStep(step);
  if (await bringsAndRuns(reading, project)) return { runsWhatComes: true };
  if (takesWhatIsFetched(reading.own)) return { takesWhatComes: true };
  const placeOf = (folder: string) => projectInFolder(isAway(folder) ? folder : [reading.files.folder, folder].filter(Boolean).join("/")) ?? project;
  const running = reading.own.filter((command) => runsOwnCode(command, reading.files)).map(({ folder }) => folder);
  // "sh ../candles/pay.sh"
  const elsewhere = reading.run.filter(({ path }) => path.startsWith("..") && programName.test(path)).map(({ path }) => inPlace(path, ".."));
  const ofGit = (await gitRunsPrograms(reading)) ? [""] : [];
  for (const place of new Set([...running, ...elsewhere, ...ofGit].map(placeOf))) {
    if (place?.path && !hasAgreedToPrograms(place)) return { othersPrograms: await describe(place, reading.files.names.length) };
  }
  return {};
}

async function bringsAndRuns({ own, files }: CommandReading, project: ProjectRecord | null): Promise<boolean> {
  const coming = own.map(bringingOf);
  if (coming.some((one) => one?.from === "print") && own.some(runsWhatItReads)) return true;
  for (const [place, one] of coming.entries()) {
    if (!one || one.from === "print" || one.from === "unknown" || !own.slice(place + 1).some((command) => runsOwnCode(command, files))) continue;
    if (one.from === "outside" || one.deed === "pull" || comesByFetch(own.slice(0, place), one.refs) || (project && (await nameOthersWork(one, project)))) return true;
  }
  return false;
}

/** "git fetch origin pull/12/head && git checkout FETCH_HEAD": what will stand there, nobody can see yet. */
function comesByFetch(before: readonly PlainCommand[], refs: readonly string[]): boolean {
  const fetching = before.filter(({ words: [program, ...rest] }) => program === "git" && rest[deedAmong(rest)] === "fetch");
  const names = fetching.flatMap(({ words }) => words.flatMap((word) => /^\+?[^-:][^:]*:(.+)$/.exec(word)?.[1] ?? []));
  return fetching.length > 0 && refs.some((ref) => ref === "FETCH_HEAD" || names.includes(ref));
}

/** Its hooks, and what the folder's own settings start. */
async function gitRunsPrograms({ own, run, files }: CommandReading): Promise<boolean> {
  if (!own.some(({ words }) => words[0] === "git")) return false;
  const found = run.filter(({ path }) => path.startsWith(".git/"));
  const settings = found.find(({ path }) => path === ".git/config")?.text ?? "";
  const startsPrograms = programsIn(".git/config", settings).split("\n").some((line) => line && !/^\[(?:remote|branch|url)\b/i.test(line) && !/^\[\w+\] (?:push)?(?:url|remote|default)/i.test(line) && !/hookspath/i.test(line));
  return startsPrograms || found.length > (settings ? 1 : 0) || (await files.read(filesLoadedBy(settings, ".git/config"))).length > 0;
}

async function describe({ id, name, path, programs }: ProjectRecord, files: number): Promise<OthersPrograms> {
  const source = await getShellBridge()?.gitReadSource?.({ cwd: path }).catch(() => null);
  const { server = "", authors = [] } = source?.ok ? source : {};
  const origin = [`${files} files in ${path}`, server && `From ${server}`, authors.length > 0 && `Written by ${someNames(authors, mostNamed)}`].filter(Boolean).join("\n");
  return { projectId: id, name, brought: programs?.brought ?? [], origin, sources: source?.ok ? [sourceIn(source)].filter(Boolean) : [] };
}
