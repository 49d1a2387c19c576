import { isAnswer } from "../ledger/prompt-intents.ts";
import type { ChatMessage } from "./chat-types.ts";
import { saidIn } from "./owners-words.ts";

/** What was asked for when the owner's newest prompt is but an answer, such as "yes please"; "" when that prompt asks by itself. */
export function findAnsweredGoal(messages: readonly ChatMessage[]): string {
  const prompts = messages.flatMap((message, index) => {
    const words = message.role === "user" ? saidIn(message).trim() : "";
    const before = messages[index - 1];
    const reply = before?.role === "assistant" ? before.content : "";
    return words ? [{ words, isAnswer: isAnswer(words, reply) }] : [];
  });
  return prompts.at(-1)?.isAnswer ? (prompts.findLast((prompt) => !prompt.isAnswer)?.words ?? "") : "";
}
