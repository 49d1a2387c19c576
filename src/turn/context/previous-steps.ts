import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { getRunningTurn } from "../turn-slot.ts";

const mostSteps = 12;

/** What the last turn did in the browser: the chat holds only its answer, and an order must not go out twice. */
export function previousStepsBlock(): string {
  const { executedActions = [], error } = lastTurnIn(getRunningTurn()?.history) ?? {};
  if (executedActions.length === 0) return "";
  const steps = escapeOutsideText(executedActions.slice(-mostSteps).join(" -> "));
  return `[⏮️ STEPS OF YOUR LAST TURN: ${steps}${error ? ". Then it broke off: see first what came of the last step" : ""}]`;
}

/** The reply of the last turn. What coding programs, reviewers and other companies' chats have said since is none. */
export function lastTurnIn(history: readonly ChatMessage[] = []): ChatMessage | undefined {
  return history.findLast(({ role, senderLabel, isRoutedReceipt, planReviewCouncil }) => role === "assistant" && !senderLabel && !isRoutedReceipt && !planReviewCouncil);
}
