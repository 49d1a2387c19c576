import type { TaskFacts } from "#conversation/limits/task-facts.ts";

/** How far a step has come. One that is cut short has no result to tell it. */
interface StepSoFar {
  /** What the page calls the element. */
  target: string;
  /** The owner is asked about it. */
  isAsked: boolean;
  /** He has said no to what its page sends. */
  isDenied: boolean;
  /** Whether something has left because of it that may have changed something. "perhaps" where nobody can watch that. */
  hasSent: "no" | "perhaps" | "yes";
  /** Where the page has sent that, as far as it did so because of the step. */
  sentTo: readonly string[];
}

const notBegun: StepSoFar = { target: "", isAsked: false, isDenied: false, hasSent: "no", sentTo: [] };
const steps = new WeakMap<TaskFacts, StepSoFar>();

export function beginStep(task: TaskFacts): void {
  steps.set(task, notBegun);
}

export function noteSoFar(task: TaskFacts, news: Partial<StepSoFar>): void {
  steps.set(task, { ...stepSoFar(task), ...news });
}

export function stepSoFar(task: TaskFacts): StepSoFar {
  return steps.get(task) ?? notBegun;
}
