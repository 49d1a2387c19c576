import { pause } from "#common/pause.ts";
import { sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { chatsAtWorkHere } from "#platform/windows/other-browsers.ts";
import { chatStore, messagesIn } from "../session/chat-store.ts";
import { findChatsAtWork, whenChatIsFree } from "../session/chats-at-work.ts";
import { withoutStreaming, type ChatChange } from "./chat-changes.ts";
import { takeOverSaved } from "./saved-chats.ts";
import { withStoredFiles } from "./session-storage.ts";

/** The end of a reply is saved a moment after its window has left the chat, and a restarted host hears from its windows one by one. */
const savedMs = 1_000;
const followed = new Set<string>();

/** Other windows write the replies that stream here. One that closes or crashes tells nobody that its reply has ended. */
export function followReplies(changes: readonly ChatChange[]): void {
  for (const { id, messages = [] } of changes) {
    for (const message of messages) {
      if (!message.isStreaming || followed.has(message.id)) continue;
      followed.add(message.id);
      void followReply(id, message.id);
    }
  }
}

async function followReply(chatId: string, messageId: string): Promise<void> {
  do {
    await whenChatIsFree(chatId);
    await pause(savedMs);
  } while ((await findChatsAtWork()).has(chatId));
  followed.delete(messageId);
  const shown = messagesIn(chatId).find(({ id }) => id === messageId);
  if (!shown?.isStreaming) return;
  takeOverSaved([{ id: chatId, messages: [withoutStreaming(shown)] }]);
  // Where this window has just changed a card in it, its own message went on top of that, and streams on.
  chatStore.updateMessages(chatId, (messages) => messages.map((message) => (message.id === messageId ? withoutStreaming(message) : message)));
}

/** A browser that was opened before this window was back with the host has taken its replies for ended. */
export function tellOwnReplies(): void {
  const changes = chatsAtWorkHere.getState().map((id) => {
    const messages = messagesIn(id).filter(({ isStreaming }) => isStreaming);
    return withStoredFiles({ id, messages });
  });
  if (changes.length > 0) sendBroadcast("daravor_chats", { from: windowId, changes });
}
