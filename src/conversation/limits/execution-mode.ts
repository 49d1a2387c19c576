import { observable, type Observable } from "#platform/state/observable.ts";
import { getTaskAtWork } from "./task-facts.ts";

export type ExecutionMode = "plan" | "act";

const key = "daravor_execution_mode_v1";
/** To load the page anew, as after an update, is no word of the owner's that would free the agent. */
const mode = observable<ExecutionMode>(readKept());

/** What the owner has switched to. A task may have another mode. */
export const chosenExecutionMode: Observable<ExecutionMode> = mode;

/** "plan": the agent reads and plans, and changes nothing. */
export function getExecutionMode(): ExecutionMode {
  return getTaskAtWork()?.executionMode ?? mode.getState();
}

/** Holds for every chat of this window until it is set again. */
export function setExecutionMode(next: ExecutionMode): void {
  mode.update(next);
  keep(next);
  const task = getTaskAtWork();
  if (task && next === "plan") task.executionMode = next;
}

function readKept(): ExecutionMode {
  try {
    return sessionStorage.getItem(key) === "plan" ? "plan" : "act";
  } catch {
    return "act";
  }
}

function keep(next: ExecutionMode): void {
  try {
    sessionStorage.setItem(key, next);
  } catch {
    // Forbidden: then it lasts as long as the page.
  }
}
