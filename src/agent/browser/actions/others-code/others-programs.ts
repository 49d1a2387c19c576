import { bringingOf } from "#common/guards/programs/brings-files.ts";
import { filesLoadedBy, filesRunBy, programsIn } from "#common/guards/programs/files-run.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { commandsOfLine, runsOwnCode, runsWhatItReads } from "#common/guards/programs/runs-own-code.ts";
import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { ProjectFiles } from "../commands/project-files.ts";
import { readCommand } from "../commands/read-command.ts";
import type { ToolStep } from "../tool-step.ts";
import { nameOthersWork, sourceIn } from "./coming-files.ts";
import { lineOf, projectOfStep } from "./line-of-step.ts";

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
}

type Step = Pick<ToolStep, "action" | "task">;

const mostNamed = 5;

export async function findRunPrograms(step: Step): Promise<RunPrograms> {
  const line = lineOf(step);
  if (line && isFreeCommand(line)) return {};
  const commands = commandsOfLine(line);
  const project = projectOfStep(step);
  if (line && (await bringsAndRuns(commands, project))) return { runsWhatComes: true };
  const places = new Set([project, ...commands.map(({ folder }) => projectInFolder(awayIn(folder)))]);
  for (const place of places) {
    if (!place?.path || (place.programs && place.programs.brought.length === 0)) continue;
    const files = await ProjectFiles.of(place.path);
    const here = commands.filter(({ folder }) => (projectInFolder(awayIn(folder)) ?? project) === place);
    const isRunning = line ? here.some((command) => runsOwnCode(command, files.names)) || (await gitRunsPrograms(here, files)) : ((await readCommand(step))?.scripts.length ?? 0) > 0;
    if (isRunning) return { othersPrograms: await describe(place, files.names.length) };
  }
  return {};
}

/** "cd /home/ana/tea && npm test" */
function awayIn(folder: string): string {
  return /\/((?:~|[\\/]).*)$/.exec(folder)?.[1] ?? "";
}

async function bringsAndRuns(commands: readonly PlainCommand[], project: ProjectRecord | null): Promise<boolean> {
  const coming = commands.map(bringingOf);
  if (coming.some((one) => one?.from === "print") && commands.some(runsWhatItReads)) return true;
  for (const [place, one] of coming.entries()) {
    if (!one || one.from === "print" || !commands.slice(place + 1).some((command) => runsOwnCode(command, []))) continue;
    if (one.from === "outside" || one.deed === "pull" || (project && (await nameOthersWork(one, project)))) return true;
  }
  return false;
}

/** Its hooks, and what the folder's own settings start. */
async function gitRunsPrograms(commands: readonly PlainCommand[], files: ProjectFiles): Promise<boolean> {
  const lines = commands.filter(({ words }) => words[0] === "git").map(({ words }) => words.join(" "));
  if (lines.length === 0) return false;
  const found = await files.read([...new Set(lines.flatMap(filesRunBy))].filter((path) => path.startsWith(".git/")));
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
