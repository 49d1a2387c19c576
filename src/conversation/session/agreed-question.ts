import { isAgreement } from "#common/guards/owner/owners-speech.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { messagesIn } from "./chat-store.ts";
import { ownersWordsOf } from "./owners-words.ts";

/** Whoever writes more says himself what he wants. */
const longestAgreement = 60;

/** What the assistant has asked last, where the owner's latest message says yes to it; else "". */
export function getAgreedQuestion(sessionId: string): string {
  const messages = messagesIn(sessionId);
  const index = messages.findLastIndex(({ role }) => role === "user");
  const prompt = messages[index];
  const answer = prompt ? ownersWordsOf(prompt) : "";
  if (answer.length > longestAgreement || !isAgreement(answer)) return "";
  const question = messages.slice(0, index).findLast(({ role }) => role === "assistant");
  if (!question || question.isFromOutside) return "";
  return stripThinkBlocks(question.content).split(/(?<=[.!?。？])\s+|\n+/).filter((sentence) => /[?？]\W*$/.test(sentence)).slice(-1).join("");
}
