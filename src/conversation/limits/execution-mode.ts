export type ExecutionMode = "plan" | "act";

let mode: ExecutionMode = "act";

/** "plan": the agent reads and plans, and changes nothing. Holds for every chat of this window until it is set again. */
export function getExecutionMode(): ExecutionMode {
  return mode;
}

export function setExecutionMode(next: ExecutionMode): void {
  mode = next;
}
