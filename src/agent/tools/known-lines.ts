import type { TaskFacts } from "#conversation/limits/task-facts.ts";

const linesOfTasks = new WeakMap<TaskFacts, Set<string>>();

/** The lines of a text that say something. */
export function linesIn(text: string): string[] {
  return text.split("\n").map((line) => line.trim()).filter(Boolean);
}

/** Keeps what the model of a task has read or written: an earlier task's readings are out of its sight. */
export function noteKnownLines(task: TaskFacts, text: string): void {
  const known = linesOfTasks.get(task) ?? new Set();
  linesOfTasks.set(task, known);
  for (const line of linesIn(text)) known.add(line);
}

export function isKnownLine(task: TaskFacts, line: string): boolean {
  return linesOfTasks.get(task)?.has(line) ?? false;
}
