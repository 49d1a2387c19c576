import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { applyChatChange } from "./chat-changes.ts";
import { chatStore, getCurrentChatSessionId } from "./chat-store.ts";
import type { ChatSession } from "./chat-types.ts";
import { setLoadedChats } from "./saved-chats.ts";
import { loadChatSessions, removedChats } from "./session-storage.ts";

const retryMs = 3_000;

/**
 * Brings the stored chats into the chat store, beside those that were begun meanwhile. When the
 * shell's archive doesn't answer, this ends all the same and tries again until it does.
 */
export async function loadChats(onChatsFound: () => void = () => {}): Promise<void> {
  const load = getShellBridge()?.chatArchiveLoadSessions;
  if (!load) return showChats(loadChatSessions().map(withoutStreaming), [], onChatsFound);
  try {
    const archived = (await load()) as unknown as ChatSession[];
    // Messages that the archive didn't take wait in the page's own store.
    const waiting = loadChatSessions().filter(({ messages }) => messages.length > 0);
    showChats(archived.map(withoutStreaming), waiting, onChatsFound);
  } catch (error) {
    console.error("[DaraVor Chat] the chats could not be loaded; the studio tries again", error);
    setTimeout(() => void loadChats(onChatsFound), retryMs);
  }
}

function showChats(stored: readonly ChatSession[], waiting: readonly ChatSession[], onChatsFound: () => void): void {
  setLoadedChats(stored);
  const removed = new Set(removedChats.getState());
  chatStore.updateSessions((begun) => {
    const chats = new Map(stored.map((chat) => [chat.id, chat]));
    for (const chat of [...waiting, ...begun]) chats.set(chat.id, applyChatChange(chats.get(chat.id), chat) ?? chat);
    const all = [...chats.values()].filter(({ id }) => !removed.has(id));
    const isStored = new Set(stored.map(({ id }) => id));
    const hasMessages = all.some(({ messages }) => messages.length > 0);
    return all
      .filter(({ id, messages }) => !hasMessages || messages.length > 0 || isStored.has(id))
      .sort((one, other) => (other.updatedAt ?? 0) - (one.updatedAt ?? 0));
  });

  const { sessions } = chatStore.getState();
  const current = getCurrentChatSessionId();
  const shown =
    sessions.find(({ id }) => id === current) ?? sessions.find(({ messages }) => messages.length > 0) ?? sessions[0];
  if (shown) chatStore.setActiveSession(shown.id);
  if (stored.length > 0) onChatsFound();
}

/** What was streaming when its window closed never ends. */
function withoutStreaming(chat: ChatSession): ChatSession {
  if (!chat.messages.some(({ isStreaming }) => isStreaming)) return chat;
  const messages = chat.messages.map((message) => {
    if (!message.isStreaming) return message;
    const { isStreaming: _ended, liveStepStatus: _gone, ...rest } = message;
    return rest;
  });
  return { ...chat, messages };
}
