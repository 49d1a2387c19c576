import { chatStore } from "#conversation/session/chat-store.ts";
import { observable } from "#platform/state/observable.ts";

/** The chats in which a turn has ended while the owner read in another one. */
export const unseenReplies = observable<ReadonlySet<string>>(new Set());

/** Gives back what ends it. */
export function followUnseenReplies(): () => void {
  let busyId = chatStore.getState().busySessionId;
  return chatStore.subscribe(({ sessions, busySessionId, activeSessionId }) => {
    const ended = busySessionId === busyId || busyId === null ? [] : [busyId];
    busyId = busySessionId;
    const before = unseenReplies.getState();
    if (before.size === 0 && ended.length === 0) return;
    // One that is deleted has nothing to show any more.
    const unseen = [...before, ...ended].filter((chatId) => chatId !== activeSessionId && sessions.some(({ id }) => id === chatId));
    if (unseen.length !== before.size || ended.length > 0) unseenReplies.update(new Set(unseen));
  });
}
