import { observable, type Observable } from "#platform/state/observable.ts";
import { getTaskAtWork } from "./task-facts.ts";

export type ExecutionMode = "plan" | "act";

const mode = observable<ExecutionMode>("act");

/** What the owner has switched to. A task may have another mode. */
export const chosenExecutionMode: Observable<ExecutionMode> = mode;

/** "plan": the agent reads and plans, and changes nothing. */
export function getExecutionMode(): ExecutionMode {
  return getTaskAtWork()?.executionMode ?? mode.getState();
}

/** Holds for every chat of this window until it is set again. */
export function setExecutionMode(next: ExecutionMode): void {
  mode.update(next);
  const task = getTaskAtWork();
  if (task && next === "plan") task.executionMode = next;
}
