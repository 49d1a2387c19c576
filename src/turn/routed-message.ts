import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import type { SendChatOptions } from "./send-chat-options.ts";

/** A prompt on its way, before it is clear who answers it. */
export interface RoutedMessage {
  text: string;
  attachments: readonly ChatAttachment[];
  session: ChatSession;
  options: SendChatOptions;
}
