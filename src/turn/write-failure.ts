import { chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { writeOwnersMessage } from "./owners-message.ts";
import type { RoutedMessage } from "./routed-message.ts";

/** Something failed before a model was asked: what the owner wrote must not be lost with it. Gives the reply's text. */
export function writeFailure(message: RoutedMessage, reason: string): string {
  writeOwnersMessage("u", message);
  return writeReason(message.session.id, reason);
}

/** Below what the owner wrote. */
export function writeReason(sessionId: string, reason: string): string {
  const error = `This message could not be handled: ${reason}`;
  chatStore.appendMessages(sessionId, { id: newMessageId("a"), role: "assistant", content: "", timestamp: Date.now(), error });
  return error;
}
