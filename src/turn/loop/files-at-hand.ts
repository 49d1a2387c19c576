import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { TurnRun } from "../turn-run.ts";

type AskedTurn = Pick<TurnRun, "sessionId" | "history" | "step" | "firstReplyStep">;

/** In characters. Every step pays for them again, but to copy a list from reply to reply costs more. */
const longestKept = 10_000;

/**
 * The files that the owner has given last, with the turn's first request: "And what does page two say?" asks about them
 * too, and a page may have been read before the model is asked. A task's later steps keep its short texts.
 */
export function withFilesAtHand(run: AskedTurn, sent: ChatMessage[]): ChatMessage[] {
  const given = run.history.findLast(({ role, attachments = [] }) => role === "user" && attachments.length > 0);
  const place = sent.findIndex(({ id }) => id === given?.id);
  const message = sent[place];
  if (!message || !given?.attachments || message.attachments) return sent;
  const isFirstRequest = run.step <= run.firstReplyStep;
  const attachments = isFirstRequest ? given.attachments : given === run.history.at(-1) ? shortTextsOf(given.attachments) : [];
  if (attachments.length === 0) return sent;
  for (const { name, extractedText = "" } of attachments) noteOutsideWords(run.sessionId, name, `${name}\n${extractedText}`);
  return sent.with(place, { ...message, attachments });
}

function shortTextsOf(attachments: readonly ChatAttachment[]): ChatAttachment[] {
  const texts = attachments.filter(({ kind, extractedText }) => (kind === "text" || kind === "pdf") && extractedText);
  const length = texts.reduce((sum, { extractedText = "" }) => sum + extractedText.length, 0);
  return length <= longestKept ? texts : [];
}
