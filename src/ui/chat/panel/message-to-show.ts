import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { observable } from "#platform/state/observable.ts";

/** A message that the owner has looked for. Its chat opens there, and not at its end. */
export const messageToShow = observable<{ sessionId: string; messageId: string } | null>(null);

/** In place of a message's id: the end of the chat, and what is still to come there. */
export const newestMessage = "newest";

/** For what is asked of the agent outside the chat: its owner may have scrolled up. */
export function showNewestMessage(): void {
  messageToShow.update({ sessionId: getCurrentChatSessionId(), messageId: newestMessage });
}
