import { concernsQuestion, isAnswer, isContinueWord, lastParagraphOf } from "../ledger/prompt-intents.ts";
import { stoppedReply } from "./chat-store.ts";
import type { ChatMessage } from "./chat-types.ts";
import { ownersWordsOf, saidIn } from "./owners-words.ts";

interface Prompt {
  message: ChatMessage;
  words: string;
  kind: "answer" | "longer answer" | "task";
}

/** His "stop", and the studio's reply to it. */
const stopNote = /_stop_[ua]$/;

/**
 * What was asked for when the owner's newest prompt is but an answer, such as "yes please"; "" when that prompt asks by itself. A longer answer
 * stands behind it: it may hold more than was asked of him.
 */
export function findAnsweredGoal(messages: readonly ChatMessage[]): string {
  return promptsOfAnswered(messages).filter(({ kind }) => kind !== "answer").map(({ words }) => words).join("\n");
}

/** All that he has typed for a task whose last reply broke off, by a crash, a fault, his "stop" or his newest prompt, where that goes on with it; else "". */
export function findWordsOfBrokenOff(messages: readonly ChatMessage[]): string {
  const reply = withoutStops(messages).findLast(({ role }) => role === "assistant");
  const isBrokenOff = messages.at(-1)?.cutsIn || reply?.isStopped || reply?.error || reply?.content === stoppedReply;
  if (!isBrokenOff) return "";
  const typed = promptsOfAnswered(messages).filter(({ message }) => message.displayLabel === undefined || message.hasTyped);
  return typed.map(({ message }) => ownersWordsOf(message)).filter((words) => words && !isContinueWord(words)).join("\n");
}

/** From the task on that the newest prompt answers; none where that is a task itself. */
function promptsOfAnswered(all: readonly ChatMessage[]): Prompt[] {
  const messages = withoutStops(all);
  const prompts = messages.flatMap((message, index): Prompt[] => {
    const words = message.role === "user" ? saidIn(message).trim() : "";
    const before = messages[index - 1];
    const reply = before?.role === "assistant" ? before : undefined;
    const hasAsked = reply?.executedActions?.at(-1)?.startsWith("ask_user") === true;
    const isLongAnswer = message.cutsIn || (hasAsked && concernsQuestion(words, lastParagraphOf(reply.content)));
    return words ? [{ message, words, kind: isAnswer(words, reply?.content) ? "answer" : isLongAnswer ? "longer answer" : "task" }] : [];
  });
  return prompts.at(-1)?.kind === "task" ? [] : prompts.slice(Math.max(0, prompts.findLastIndex(({ kind }) => kind === "task")));
}

function withoutStops(messages: readonly ChatMessage[]): ChatMessage[] {
  return messages.filter(({ id }) => !stopNote.test(id));
}
