import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getRunningTurn } from "../turn-slot.ts";

const mostSteps = 12;

/** What the last turn did in the browser: the chat holds only its answer, and an order must not go out twice. */
export function previousStepsBlock(): string {
  const { executedActions = [], error } = getRunningTurn()?.history.findLast(({ role }) => role === "assistant") ?? {};
  if (executedActions.length === 0) return "";
  const steps = escapeOutsideText(executedActions.slice(-mostSteps).join(" -> "));
  return `[⏮️ STEPS OF YOUR LAST TURN: ${steps}${error ? ". Then it broke off: see first what came of the last step" : ""}]`;
}
