import { isAnswer } from "../ledger/prompt-intents.ts";
import { promptUserText } from "../ledger/prompt-user-text.ts";
import type { ChatMessage } from "./chat-types.ts";

/** What the owner had asked for when his newest prompt is but an answer, such as "yes please"; "" when that prompt asks by itself. */
export function findAnsweredGoal(messages: readonly Pick<ChatMessage, "role" | "content">[]): string {
  const prompts = messages.flatMap(({ role, content }, index) => {
    const words = role === "user" ? promptUserText(content) : "";
    const before = messages[index - 1];
    const reply = before?.role === "assistant" ? before.content : "";
    return words ? [{ content, isAnswer: isAnswer(words, reply) }] : [];
  });
  return prompts.at(-1)?.isAnswer ? (prompts.findLast((prompt) => !prompt.isAnswer)?.content.trim() ?? "") : "";
}
