import { findSession } from "../session/chat-store.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import { whenChatIsFree } from "../session/chats-at-work.ts";
import { withoutStreaming, type ChatChange } from "./chat-changes.ts";
import { takeOverSaved } from "./saved-chats.ts";
import { loadArchivedChats } from "./session-storage.ts";

/** The end of a reply is saved a moment after its window has left the chat. */
const savedMs = 1_000;
const followed = new Set<string>();

/** Other windows write the replies that stream here. One that closes or crashes tells nobody that its reply has ended. */
export function followReplies(changes: readonly ChatChange[]): void {
  for (const { id, messages = [] } of changes) {
    for (const message of messages) {
      if (!message.isStreaming || followed.has(message.id)) continue;
      followed.add(message.id);
      void whenChatIsFree(id).then(() => setTimeout(() => void endReply(id, message.id), savedMs));
    }
  }
}

async function endReply(chatId: string, messageId: string): Promise<void> {
  const findIn = (messages: readonly ChatMessage[] = []) => messages.find(({ id }) => id === messageId);
  const shown = findIn(findSession(chatId)?.messages);
  if (!shown?.isStreaming) return;
  // Other browsers tell nothing of what they save.
  const archived = await loadArchivedChats().catch(() => []);
  const reply = findIn(archived.find(({ id }) => id === chatId)?.messages) ?? shown;
  takeOverSaved([{ id: chatId, messages: [withoutStreaming(reply)] }]);
}
