import { evictToColdStorage } from "#conversation/memory/cold-eviction.ts";
import { findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";

/** Leaves the end of the chat on screen; the rest goes to the archive, and no longer to the model. */
export function compactChat(): void {
  const session = findSession(getCurrentChatSessionId());
  if (session?.messages) void evictToColdStorage({ session });
}
