import { isActingFile } from "#common/guards/programs/acting-files.ts";
import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { isAddingCommand, readHostsCommands } from "#common/guards/programs/free-commands.ts";
import { isPlainPath } from "#common/guards/programs/plain-paths.ts";
import type { TriedChange } from "#common/operations/coder-operations.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { readingOf } from "./read-command.ts";
import { areUsualSettings } from "./usual-settings.ts";

/**
 * Whether a command takes nothing away: it puts a copy, a folder or a branch beside what is there, or gives a file a name that none has. "Take back"
 * knows the old one.
 */
export async function onlyAdds(step: Pick<ToolStep, "action" | "task" | "readCommand">, facts: Pick<StepFacts, "hasReadOutside" | "ownersWords">): Promise<boolean> {
  const reading = await readingOf(step);
  if (!reading || !isAddingCommand(reading.line) || !(reading.start === "" || isPlainPath(reading.start))) return false;
  const { line, start, own, files } = reading;
  const filling = own.filter(({ words: [program = "", order = ""] }) => /^(?:cp|mv|touch)$/.test(program) || (program === "git" && order === "mv"));
  if (facts.hasReadOutside && !filling.every((command) => staysBeside(command, facts.ownersWords))) return false;
  if (filling.some(({ folder, words }) => isActingFile(inPlace(folder, words.at(-1) ?? "")))) return false;
  if (readHostsCommands(line)) {
    const fetches = own.some(({ words }) => words[0] === "git" && words[1] === "fetch");
    return !fetches || (start === "" && areUsualSettings(reading.run.find(({ path }) => path === ".git/config")?.text));
  }
  // The folders of PATH may lie in the project.
  if (files.names.some((name) => own.some(({ words }) => words[0] === lastOf(name)))) return false;
  if (filling.length === 0) return true;
  const tried = await getShellBridge()?.coderRehearse?.({ cwd: [files.folder, start].filter(Boolean).join("/"), command: line }).catch(() => null);
  if (!tried || tried.more > 0) return false;
  return tried.changes.every(({ path, became }) => became !== "other" && !isActingFile(path)) && filling.every((command) => isSeen(command, tried.changes, !facts.hasReadOutside));
}

/** Others may have led there. But they gain nothing by a copy of what the owner himself has named, of the same kind and in the same folder. */
function staysBeside({ words }: PlainCommand, ownersWords: string): boolean {
  const [from = "", to = "", ...more] = words.slice(words[0] === "git" ? 2 : 1).filter((word) => !word.startsWith("-"));
  const isNamed = (path: string) => new RegExp(`(?<![\\w.-])${escapePattern(lastOf(path))}(?![\\w-]|\\.\\w)`).test(ownersWords);
  const endingOf = (path: string) => /\.\w+$/.exec(path)?.[0];
  const isBeside = to !== "" && more.length === 0 && inPlace(from, "..") === inPlace(to, "..") && endingOf(from) === endingOf(to);
  return isBeside && isNamed(from) && (words[0] === "cp" || isNamed(to));
}

/** A copy of the project doesn't show what becomes of folders like "node_modules". `mayFill`: what is put into a folder counts as well. */
function isSeen({ folder, words }: PlainCommand, changes: readonly TriedChange[], mayFill: boolean): boolean {
  const aim = inPlace(folder, words.at(-1) ?? "");
  return changes.some(({ path, became }) => became === "new" && (path === aim || (mayFill && path.startsWith(`${aim}/`))));
}

function lastOf(path: string): string {
  return path.slice(path.lastIndexOf("/") + 1);
}
