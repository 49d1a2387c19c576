import { observable, type Observable } from "#platform/state/observable.ts";

export type ExecutionMode = "plan" | "act";

const mode = observable<ExecutionMode>("act");
let turnMode: ExecutionMode | undefined;

/** What the owner has switched to. A single turn may have another mode. */
export const chosenExecutionMode: Observable<ExecutionMode> = mode;

/** "plan": the agent reads and plans, and changes nothing. Holds for every chat of this window until it is set again. */
export function getExecutionMode(): ExecutionMode {
  return turnMode ?? mode.getState();
}

export function setExecutionMode(next: ExecutionMode): void {
  mode.update(next);
  turnMode = undefined;
}

/** What the prompt of the running turn asks for. Each turn sets its own, or none. */
export function setTurnExecutionMode(next: ExecutionMode | undefined): void {
  turnMode = next;
}
