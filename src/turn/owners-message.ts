import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import type { RoutedMessage } from "./routed-message.ts";

/** What the owner wrote, as it stands in a chat. */
export function ownersMessage(kind: string, { text, attachments }: Pick<RoutedMessage, "text" | "attachments">): ChatMessage {
  return {
    id: newMessageId(kind),
    role: "user",
    content: text,
    timestamp: Date.now(),
    ...(attachments.length > 0 && { attachments: [...attachments] }),
  };
}
