import { scriptsCalledBy } from "#common/guards/programs/called-scripts.ts";
import type { PlainCommand } from "#common/guards/programs/commands-in.ts";
import { isProgram } from "#common/guards/programs/files-run.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { modulesLoadedBy, reachingLines, serversNamedIn } from "#common/guards/programs/reaching-lines.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { sha256 } from "#common/text/sha256.ts";
import type { ToolStep } from "../tool-step.ts";
import { findLoaded } from "./loaded-files.ts";
import { readingOf, type CommandReading } from "./read-command.ts";

/** By these, a program gets at any file or server, and its own words needn't show it: "get(options)". */
const reachingModule = /^(?:node:)?(?:child_process|cluster|dgram|dns|fs|http2?|https|inspector|module|net|process|sqlite|tls|vm|worker_threads)(?:\/|$)|^(?:ctypes|importlib|os|pathlib|shutil|socket|sqlite3|subprocess|urllib)$/;
const opensFile = /\b(?:file_put_contents|f?open|getBuiltinModule)\s*\(|\bFile\.|\bos\.(?:Create|OpenFile|WriteFile)\b/;

/** Tests and builds of which a look has found that they may run again. */
const known = new Set<string>();

export function isKnownCheck(check: string): boolean {
  return known.has(check);
}

export function keepCheck(check: string): void {
  if (check) known.add(check);
}

/**
 * Names a run of a project's tests, or a build: by its scripts and the packages that take part, and where any of its files reaches beyond the program,
 * by all that stands there, and the newest change that nobody has looked at. "" for a command that does anything else, and where nobody can read all that runs.
 */
export async function checkRunBy(step: Pick<ToolStep, "action" | "task" | "readCommand">, newestUnseen: string): Promise<string> {
  const reading = await readingOf(step);
  if (!reading?.line || reading.outside.length > 0 || !onlyChecks(reading)) return "";
  const { line, start, scripts, run, files } = reading;
  const { loaded, found, unread } = await findLoaded(reading);
  if (unread.length > 0 || [...files.unread].some(isProgram)) return "";
  const all = [...run, ...loaded, ...found];
  const modules = [...new Set(all.flatMap(({ text }) => modulesLoadedBy(text)))].toSorted();
  const mayReach = modules.some((name) => reachingModule.test(name)) || all.some(({ text }) => opensFile.test(text) || reachingLines(text).length > 0 || serversNamedIn(text).length > 0);
  const settings = mayReach ? await files.read(files.names.filter(isEnvFile)) : [];
  return sha256(JSON.stringify([files.folder, start, line, scripts, modules, mayReach ? [...all, ...settings, newestUnseen] : []]));
}

export function onlyChecks({ own, called }: CommandReading): boolean {
  const commands = [...own, ...called].filter(({ standsIn }) => standsIn !== "text");
  return commands.some((command) => isCheck(command)) && commands.every((command) => isCheck(command) || onlyShows(command));
}

function isCheck(command: PlainCommand): boolean {
  const { words: [program = "", ...rest], into, sets } = command;
  const { runsTests, worksOnCode, managesPackages, interprets } = factsOf(program);
  if (into.length > 0 || sets.length > 0) return false;
  if (managesPackages) return /^(?:t|tst|test|run(?:-script)?)$/.test(rest[0] ?? "") && scriptsCalledBy(command).length > 0;
  return Boolean(runsTests || worksOnCode || (interprets && (rest[0] === "--test" || (rest[0] === "-m" && factsOf(rest[1] ?? "").runsTests))));
}

/** "npm test | tail -20" */
function onlyShows({ words, into }: PlainCommand): boolean {
  return into.length === 0 && isFreeCommand(words.map((word) => (/^[\w./-]+$/.test(word) ? word : `'${word}'`)).join(" "));
}
