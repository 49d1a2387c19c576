import { chatStore } from "#conversation/session/chat-store.ts";
import { observable } from "#platform/state/observable.ts";

/** The chats in which a turn has ended while the owner read in another one. */
export const unseenReplies = observable<ReadonlySet<string>>(new Set());

/** Gives back what ends it. */
export function followUnseenReplies(): () => void {
  let busyId = chatStore.getState().busySessionId;
  return chatStore.subscribe(({ busySessionId, activeSessionId }) => {
    const endedId = busySessionId === busyId ? null : busyId;
    busyId = busySessionId;
    const before = unseenReplies.getState();
    const isNew = endedId !== null && endedId !== activeSessionId;
    if (!isNew && !before.has(activeSessionId)) return;
    const unseen = new Set(before);
    if (isNew) unseen.add(endedId);
    unseen.delete(activeSessionId);
    unseenReplies.update(unseen);
  });
}
