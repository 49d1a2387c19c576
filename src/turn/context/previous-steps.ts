import { fieldsBeforeIn } from "#agent/browser/actions/fields-before.ts";
import { textOfLeftQuestion } from "#agent/browser/actions/left-question.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { getRunningTurn } from "../turn-slot.ts";

const mostSteps = 12;
/** A letter in whole. */
const longestQuestion = { head: 4000, tail: 1000 };

/** Stands behind a step that ended while a card asked about it. */
export const waitedForYes = "not done: it waited for the owner's yes";

/** What the last turn did in the browser: the chat holds only its answer, and an order must not go out twice. */
export function previousStepsBlock(): string {
  const { history = [], sessionId = "" } = getRunningTurn() ?? {};
  const turns = turnsOfWork(history);
  const steps = turns.flatMap(({ executedActions = [] }) => executedActions).slice(-mostSteps);
  const cutIn = history.at(-1)?.cutsIn ? howToGoOn(steps, sessionId) : "";
  if (steps.length === 0 && !cutIn) return "";
  const brokeOff = !cutIn && turns.at(-1)?.error ? ". Then it broke off: see first what came of the last step" : "";
  const held = turns.at(-1)?.executedActions?.some((step) => /^(?:type|select)\b/.test(step)) ? fieldsBeforeIn(sessionId) : "";
  const before = held && `. Before them, these fields held, in case he wants that back: ${escapeOutsideText(held)}`;
  return `[⏮️ STEPS OF YOUR LAST TURN: ${escapeOutsideText(steps.join(" -> ")) || "none"}${before}${cutIn || brokeOff}]`;
}

function howToGoOn(steps: readonly string[], sessionId: string): string {
  const asked = middleCut(textOfLeftQuestion(sessionId), longestQuestion);
  const more = steps.at(-1)?.includes(waitedForYes)
    ? `If he only asks about the step that waits for his yes, answer without a question of your own and leave it at that: he can say yes then.${asked && ` He was asked about this, and what he doesn't want otherwise stays as it is: ${escapeOutsideText(asked)}`}`
    : "What was done or sent stays so: don't do it twice.";
  return `. Then the owner cut in with his newest message. Unless he calls the task off, go on with it as he wants it now. ${more}`;
}

/** The last one, and those before it that he cut in on: "who is that?" is about the same work. */
function turnsOfWork(history: readonly ChatMessage[]): ChatMessage[] {
  const last = lastTurnIn(history);
  if (!last) return [];
  const before = history.slice(0, history.indexOf(last));
  return [...(before.findLast(({ role }) => role === "user")?.cutsIn ? turnsOfWork(before) : []), last];
}

/** The reply of the last turn. What coding programs, reviewers and other companies' chats have said since is none. */
export function lastTurnIn(history: readonly ChatMessage[] = []): ChatMessage | undefined {
  return history.findLast(({ role, senderLabel, isRoutedReceipt, planReviewCouncil }) => role === "assistant" && !senderLabel && !isRoutedReceipt && !planReviewCouncil);
}
