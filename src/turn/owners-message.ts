import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import type { RoutedMessage } from "./routed-message.ts";

/** A prompt, as it stands in a chat. */
export function ownersMessage(kind: string, { text, ownersWords, attachments }: Pick<RoutedMessage, "text" | "ownersWords" | "attachments">): ChatMessage {
  return {
    id: newMessageId(kind),
    role: "user",
    content: text,
    ownersWords,
    timestamp: Date.now(),
    ...(attachments.length > 0 && { attachments: [...attachments] }),
  };
}
