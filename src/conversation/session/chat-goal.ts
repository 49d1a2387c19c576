import { concernsQuestion, isAnswer, lastParagraphOf } from "../ledger/prompt-intents.ts";
import type { ChatMessage } from "./chat-types.ts";
import { saidIn } from "./owners-words.ts";

/**
 * What was asked for when the owner's newest prompt is but an answer, such as "yes please"; "" when that prompt asks by itself. A longer answer
 * stands behind it: it may hold more than was asked of him.
 */
export function findAnsweredGoal(messages: readonly ChatMessage[]): string {
  const prompts = messages.flatMap((message, index) => {
    const words = message.role === "user" ? saidIn(message).trim() : "";
    const before = messages[index - 1];
    const reply = before?.role === "assistant" ? before : undefined;
    const hasAsked = reply?.executedActions?.at(-1)?.startsWith("ask_user") === true;
    return words ? [{ words, kind: isAnswer(words, reply?.content) ? "answer" : hasAsked && concernsQuestion(words, lastParagraphOf(reply.content)) ? "longer answer" : "task" }] : [];
  });
  if (prompts.at(-1)?.kind === "task") return "";
  const begin = prompts.findLastIndex(({ kind }) => kind === "task");
  return prompts.slice(Math.max(0, begin)).filter(({ kind }) => kind !== "answer").map(({ words }) => words).join("\n");
}
