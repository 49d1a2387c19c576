import type { TaskFacts } from "#conversation/limits/task-facts.ts";

const changing = new WeakSet<TaskFacts>();

export function noteChangedFiles(task: TaskFacts): void {
  changing.add(task);
}

/** Whether any step of the task has changed the project's files, whatever its tool is for. */
export function hasChangedFiles(task: TaskFacts): boolean {
  return changing.has(task);
}
