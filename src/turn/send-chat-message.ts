import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { runChatTurn } from "./run-chat-turn.ts";
import type { SendChatOptions } from "./send-chat-options.ts";

/** The one door for every prompt. Ends when the turn is over; whatever comes of it stands in the chat. */
export async function sendChatMessage(
  text: string,
  attachments?: readonly ChatAttachment[],
  options?: SendChatOptions,
): Promise<void> {
  await runChatTurn(text, attachments, options);
}
