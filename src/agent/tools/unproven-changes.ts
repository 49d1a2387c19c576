import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { asOutsideOutput } from "./outside-output.ts";
import type { OpenFile } from "./project-file.ts";

interface Changes {
  /** The texts that were sound, by path; undefined for a new file. */
  before: Map<string, string | undefined>;
  isChecked: boolean;
}

/** A program that was to test or change something. */
export interface CommandRun {
  command: string;
  hasPassed: boolean;
}

const longestCheckMs = 12_000;
const mostErrors = 12;

/** By task and the project's folder: "in both shops" is one task. */
const changesOfTasks = new WeakMap<TaskFacts, Map<string, Changes>>();
/** The last command that failed, in which project, and whether its files have changed since. */
const failuresOfTasks = new WeakMap<TaskFacts, { command: string; folder: string; isOutdated: boolean }>();
/** By task, how each command has ended when it was last run in a project. */
const runsOfTasks = new WeakMap<TaskFacts, Map<string, CommandRun>>();

export function noteCommand(task: TaskFacts, run: CommandRun): void {
  const { command, hasPassed } = run;
  const folder = task.project?.path ?? "";
  const key = JSON.stringify([folder, command]);
  const runs = runsOfTasks.get(task) ?? new Map<string, CommandRun>();
  runs.delete(key);
  runsOfTasks.set(task, runs.set(key, run));
  if (!hasPassed) failuresOfTasks.set(task, { command, folder, isOutdated: false });
  else if (failuresOfTasks.get(task)?.folder === folder) failuresOfTasks.delete(task);
}

export function noteChange(task: TaskFacts, { projectPath, path, text }: OpenFile): void {
  const failure = failuresOfTasks.get(task);
  if (failure?.folder === projectPath) failure.isOutdated = true;
  const byFolder = changesOfTasks.get(task) ?? new Map<string, Changes>();
  const changes = byFolder.get(projectPath) ?? { before: new Map(), isChecked: false };
  if (!changes.before.has(path)) changes.before.set(path, text || undefined);
  changes.isChecked = false;
  changesOfTasks.set(task, byFolder.set(projectPath, changes));
}

/** Each command of the task as it has ended last, the newest at the end. */
export function runsOf(task: TaskFacts): CommandRun[] {
  return [...(runsOfTasks.get(task)?.values() ?? [])];
}

/** The command that failed before the task's last change and wasn't run again, "" for none. It is told once. */
export function takeUnprovenFix(task: TaskFacts): string {
  const failure = failuresOfTasks.get(task);
  if (!failure?.isOutdated) return "";
  failuresOfTasks.delete(task);
  return failure.command;
}

/**
 * The errors that the task's newest changes have brought into the project, also in files that only use the changed ones; "" for
 * none. Those of a name that is changed file by file stay until the last one has it.
 */
export async function findBrokenCode(task: TaskFacts, signal: AbortSignal): Promise<string> {
  const unchecked = [...(changesOfTasks.get(task) ?? [])].filter(([, { isChecked }]) => !isChecked);
  const verify = getShellBridge()?.coderRunMultilangVerifier;
  if (unchecked.length === 0 || !verify || signal.aborted) return "";
  for (const [, changes] of unchecked) changes.isChecked = true;
  const checks = Promise.all(unchecked.flatMap(([cwd, { before }]) =>
    Array.from(before, async ([filePath, text]) => ({ filePath, before, ...(await verify({ cwd, filePath, before: text })) }))));
  // A large project may take longer with its first check.
  const limit = AbortSignal.any([signal, AbortSignal.timeout(longestCheckMs)]);
  const found = await Promise.race([checks.catch(() => []), new Promise<[]>((done) => limit.addEventListener("abort", () => done([])))]);
  for (const { ok, filePath, before } of found) if (ok) before.delete(filePath);
  const errors = [...new Set(found.flatMap(({ ok, language, stderr }) => (ok || !language ? [] : stderr.split(/\n(?!\s)/))))];
  if (errors.length === 0) return "";
  return `⚠️ Since your changes, the code has new errors:\n${asOutsideOutput(errors.slice(0, mostErrors).join("\n"), "errors of the project's code", task)}`;
}
