import { chatsToForget } from "#conversation/saving/deleted-chats.ts";
import { isDeletedForGood, listChanges } from "#conversation/saving/list-changes.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ToldListChange } from "#devices/fleet/remote/chat-news.ts";
import { tellDecision } from "#workbench/mission/phone/ask-home.ts";
import { deleteChatSession } from "../sessions/manage-chats.ts";
import { topicOfChat } from "./device-chat-title.ts";
import { remoteWork } from "./remote-work.ts";

/** On a phone: the names that its owner gives his chats, and what he deletes, count on his computer as well. Throws where that can't be reached. */
export async function tellListChanges(): Promise<void> {
  for (const [chatId, change] of Object.entries(listChanges.getState())) {
    const { title, deletedAt } = change;
    const isDeleted = deletedAt !== undefined;
    if (isDeleted && chatsToForget.getState().includes(chatId) && !isDeletedForGood(chatId)) continue;
    if (isDeleted || title) await tellDecision({ about: "chat-list", chatId, title, isDeleted });
    if (listChanges.getState()[chatId] === change) forgetListChange(chatId);
  }
}

/** What he has changed here since counts more. */
export function takeListChange({ id, title, isDeleted }: ToldListChange): void {
  if (listChanges.getState()[id]) return;
  // What he has written in it is still to be sent.
  const isNeeded = remoteWork.getState().some(({ sessionId }) => sessionId === id);
  if (isDeleted && !isNeeded) {
    deleteChatSession(id)?.forget();
    return forgetListChange(id);
  }
  const name = title && topicOfChat(title);
  if (name && name !== findSession(id)?.title) chatStore.updateSession(id, (chat) => ({ ...chat, title: name, isUntitled: false }));
}

function forgetListChange(chatId: string): void {
  listChanges.update((changes) => Object.fromEntries(Object.entries(changes).filter(([id]) => id !== chatId)));
}
