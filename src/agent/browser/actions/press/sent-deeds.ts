import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { noteSoFar } from "../step-so-far.ts";

/** The tasks in which a page has sent more than it takes to show something. */
const tasks = new WeakSet<TaskFacts>();

export function noteSentDeed(task: TaskFacts, hasSent: "perhaps" | "yes" = "yes"): void {
  tasks.add(task);
  noteSoFar(task, { hasSent });
}

/** Whether a step in a page may have changed something: whoever only looks around presses links and buttons, too. */
export function hasSentDeed(task: TaskFacts): boolean {
  return tasks.has(task);
}
