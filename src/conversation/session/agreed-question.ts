import { promptUserText } from "../ledger/prompt-user-text.ts";
import { stripThinkBlocks } from "../protocol/display-text.ts";
import { findSession } from "./chat-store.ts";

const agreement =
  /^(?:yes|yep|yeah|sure|ok(?:ay)?|please do|do (?:it|that|so)|go ahead|sounds good|perfect|ja|gerne|genau|oui|d['’]accord|vas-y|sí|si|claro|vale|sim|certo|tak|да|はい|是|好|네)(?![\p{L}\p{N}])/iu;
/** Whoever writes more says himself what he wants. */
const longestAgreement = 60;

/** What the assistant has asked last, where the owner's latest message says yes to it; else "". */
export function getAgreedQuestion(sessionId: string): string {
  const messages = findSession(sessionId)?.messages ?? [];
  const index = messages.findLastIndex(({ role }) => role === "user");
  const answer = promptUserText(messages[index]?.content ?? "").trim();
  if (answer.length > longestAgreement || !agreement.test(answer)) return "";
  const question = messages.slice(0, index).findLast(({ role }) => role === "assistant")?.content ?? "";
  return stripThinkBlocks(question).split(/(?<=[.!?。？])\s+|\n+/).filter((sentence) => /[?？]\W*$/.test(sentence)).slice(-1).join("");
}
