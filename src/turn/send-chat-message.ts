import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { runChatTurn } from "./run-chat-turn.ts";
import type { SendChatOptions } from "./send-chat-options.ts";

/** The second click on a button comes sooner. */
const doubleClickMs = 1000;
let last = { sent: [] as readonly unknown[], at: 0 };

/** The one door for every prompt. Ends when the turn is over; whatever comes of it stands in the chat. */
export async function sendChatMessage(
  text: string,
  attachments?: readonly ChatAttachment[],
  options?: SendChatOptions,
): Promise<void> {
  const next = { sent: [text, options?.sessionId, ...(attachments ?? [])], at: Date.now() };
  const isSentAgain = next.at - last.at < doubleClickMs
    && next.sent.length === last.sent.length && next.sent.every((part, index) => part === last.sent[index]);
  last = next;
  // What he types is gone from its field with the first Enter.
  if (isSentAgain && !options?.composed) return;
  await runChatTurn(text, attachments, options);
}
