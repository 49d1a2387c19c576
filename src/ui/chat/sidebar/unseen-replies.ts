import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { isWaitingForDevice } from "#turn/relay/remote-work.ts";

/** The chats in which a turn has ended while the owner read in another one. */
export const unseenReplies = storedRecord<readonly string[]>({ key: "daravor_unseen_replies_v1", schema: entriesOf(z.string()), initial: [] });

/** Gives back what ends it. */
export function followUnseenReplies(): () => void {
  const busy = () => [chatStore.getState().busySessionId].filter((id) => id !== null);
  let atWork: ReadonlySet<string> = new Set(busy());
  return chatStore.subscribe(({ sessions, busySessionId, activeSessionId, isLoading }) => {
    // Several may wait for the computer of a phone.
    const isAtWork = (chatId: string) => chatId === busySessionId || isWaitingForDevice(chatId);
    const ended = [...atWork].filter((chatId) => !isAtWork(chatId));
    atWork = new Set([...atWork, ...busy()].filter(isAtWork));
    const before = unseenReplies.getState();
    // After a start, the chats are still on their way, or all but the one on screen.
    if (isLoading || sessions.length === 0 || (before.length === 0 && ended.length === 0)) return;
    // One that is deleted has nothing to show any more.
    const unseen = [...before, ...ended].filter((chatId) => chatId !== activeSessionId && sessions.some(({ id }) => id === chatId));
    if (unseen.length !== before.length || ended.length > 0) unseenReplies.update(() => [...new Set(unseen)]);
  });
}
