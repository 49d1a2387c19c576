import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { asOutsideOutput } from "./outside-output.ts";
import type { OpenFile } from "./project-file.ts";

interface Changes {
  folder: string;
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

const changesOfTasks = new WeakMap<TaskFacts, Changes>();
/** The last command that failed, and whether files have changed since. */
const failuresOfTasks = new WeakMap<TaskFacts, { command: string; isOutdated: boolean }>();
/** By task, how each command has ended when it was last run. */
const runsOfTasks = new WeakMap<TaskFacts, Map<string, CommandRun>>();

export function noteCommand(task: TaskFacts, run: CommandRun): void {
  const { command, hasPassed } = run;
  const runs = runsOfTasks.get(task) ?? new Map<string, CommandRun>();
  runs.delete(command);
  runsOfTasks.set(task, runs.set(command, run));
  if (hasPassed) failuresOfTasks.delete(task);
  else failuresOfTasks.set(task, { command, isOutdated: false });
}

export function noteChange(task: TaskFacts, { projectPath, path, text }: OpenFile): void {
  const failure = failuresOfTasks.get(task);
  if (failure) failure.isOutdated = true;
  const known = changesOfTasks.get(task);
  const changes = known?.folder === projectPath ? known : { folder: projectPath, before: new Map(), isChecked: false };
  if (!changes.before.has(path)) changes.before.set(path, text || undefined);
  changes.isChecked = false;
  changesOfTasks.set(task, changes);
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
  const changes = changesOfTasks.get(task);
  const verify = getShellBridge()?.coderRunMultilangVerifier;
  if (!changes || changes.isChecked || !verify || signal.aborted) return "";
  changes.isChecked = true;
  const { folder: cwd, before } = changes;
  const checks = Promise.all(Array.from(before, async ([filePath, text]) => ({ filePath, ...(await verify({ cwd, filePath, before: text })) })));
  // A large project may take longer with its first check.
  const limit = AbortSignal.any([signal, AbortSignal.timeout(longestCheckMs)]);
  const found = await Promise.race([checks.catch(() => []), new Promise<[]>((done) => limit.addEventListener("abort", () => done([])))]);
  for (const { ok, filePath } of found) if (ok) before.delete(filePath);
  const errors = [...new Set(found.flatMap(({ ok, language, stderr }) => (ok || !language ? [] : stderr.split(/\n(?!\s)/))))];
  if (errors.length === 0) return "";
  return `⚠️ Since your changes, the code has new errors:\n${asOutsideOutput(errors.slice(0, mostErrors).join("\n"), "errors of the project's code", task)}`;
}
