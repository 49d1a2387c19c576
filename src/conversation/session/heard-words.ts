import { speechTag, takeClosedBlocks } from "#common/text/tagged-blocks.ts";
import { chatFact } from "./chat-fact.ts";
import { messagesIn } from "./chat-store.ts";

interface Heard {
  /** The owner's message that was answered so. */
  messageId: string;
  words: string;
  /** In answer to the message before. */
  before: string;
}

const heard = chatFact<Heard>({ messageId: "", words: "", before: "" });

function latestQuestion(sessionId: string): string {
  return messagesIn(sessionId).findLast(({ role }) => role === "user")?.id ?? "";
}

/** To be called with each whole reply that is read out: its model may have written other words for that than the chat shows. */
export function noteHeard(sessionId: string, reply: string): void {
  const words = takeClosedBlocks(reply, speechTag).contents.join("\n").trim();
  const messageId = latestQuestion(sessionId);
  // A turn has several replies, and the first of them is no question that he has answered.
  heard.update(sessionId, (last) => ({ messageId, words, before: last.messageId === messageId ? last.before : last.words }));
}

/** What the owner had heard in place of the last reply as he wrote his latest message; "" for its own text. */
export function heardIn(sessionId: string): string {
  const { messageId, words, before } = heard.get(sessionId);
  return messageId === latestQuestion(sessionId) ? before : words;
}
