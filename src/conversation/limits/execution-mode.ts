export type ExecutionMode = "plan" | "act";

let mode: ExecutionMode = "act";
let turnMode: ExecutionMode | undefined;

/** "plan": the agent reads and plans, and changes nothing. Holds for every chat of this window until it is set again. */
export function getExecutionMode(): ExecutionMode {
  return turnMode ?? mode;
}

export function setExecutionMode(next: ExecutionMode): void {
  mode = next;
  turnMode = undefined;
}

/** What the prompt of the running turn asks for. Each turn sets its own, or none. */
export function setTurnExecutionMode(next: ExecutionMode | undefined): void {
  turnMode = next;
}
