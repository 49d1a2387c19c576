import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { noteSoFar, stepSoFar } from "../step-so-far.ts";

/** The tasks in which a page has sent more than it takes to show something. */
const tasks = new WeakSet<TaskFacts>();

export function noteSentDeed(task: TaskFacts, hasSent: "perhaps" | "yes" = "yes", requests: readonly HeldRequest[] = []): void {
  tasks.add(task);
  const addresses = requests.flatMap(({ url, isByItself }) => (isByItself ? [] : [url]));
  noteSoFar(task, { hasSent, sentTo: [...stepSoFar(task).sentTo, ...addresses] });
}

/** Those in which a tool has changed something outside of pages. */
const tasksWithChanges = new WeakSet<TaskFacts>();

export function noteChangeByTool(task: TaskFacts): void {
  tasksWithChanges.add(task);
}

/** Whether a task has done anything that could be a step of a plan. */
export function hasWorked(task: TaskFacts): boolean {
  return tasks.has(task) || tasksWithChanges.has(task);
}

/** Whether a step in a page may have changed something: whoever only looks around presses links and buttons, too. */
export function hasSentDeed(task: TaskFacts): boolean {
  return tasks.has(task);
}
