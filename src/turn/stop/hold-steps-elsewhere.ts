import { createId } from "#common/ids.ts";
import { noteFollowed, noteUnreadElsewhere } from "#conversation/reading/unread-messages.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";

/** While this window reads a message, the one that works in its chat does no step that it could concern. Gives back what ends that. */
export function holdStepsElsewhere(sessionId: string): () => void {
  const message = { from: windowId, id: createId("unread", 8), sessionId };
  sendBroadcast("daravor_unread_message", { ...message, isRead: false });
  return () => sendBroadcast("daravor_unread_message", { ...message, isRead: true });
}

/** Gives back what ends it. */
export function followReadersElsewhere(): () => void {
  return onBroadcast("daravor_unread_message", ({ from, id, sessionId, isRead }) => {
    if (from === windowId) return;
    if (isRead) noteFollowed(id);
    else noteUnreadElsewhere(id, sessionId);
  });
}
