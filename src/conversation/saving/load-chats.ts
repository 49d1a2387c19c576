import { chatStore } from "../session/chat-store.ts";
import type { ChatSession } from "../session/chat-types.ts";
import { findChatsAtWork } from "../session/chats-at-work.ts";
import { applyChatChanges, withoutStreaming } from "./chat-changes.ts";
import { followReplies } from "./replies-elsewhere.ts";
import { openLastChat, setLoadedChats, takeOverMissed } from "./saved-chats.ts";
import { loadArchivedChats } from "./session-storage.ts";

const retryMs = 3_000;

/**
 * Brings the archived chats into the chat store, beside those that were begun meanwhile. When the
 * archive can't be read, this ends all the same and tries again until it can.
 */
export async function loadChats(): Promise<void> {
  try {
    const archived = await loadArchivedChats();
    // Asked for afterwards: a window is at work before it saves the first of it.
    const atWork = await findChatsAtWork();
    const chats = archived.map((chat) => withEndedReplies(chat, atWork.has(chat.id)));
    showChats(chats);
    followReplies(chats);
  } catch (error) {
    console.error("[DaraVor Chat] the chats could not be loaded; the studio tries again", error);
    setTimeout(() => void loadChats(), retryMs);
  }
  chatStore.endLoading();
}

/** Takes over what other browsers have saved while the host could not tell this window. */
export async function loadMissedChats(): Promise<void> {
  try {
    const archived = await loadArchivedChats();
    takeOverMissed(archived);
    followReplies(archived);
  } catch (error) {
    console.error("[DaraVor Chat] what other browsers have saved could not be loaded", error);
  }
}

/** In a chat in which another window is at work, the last reply is still being written. */
function withEndedReplies(chat: ChatSession, isAtWork: boolean): ChatSession {
  const last = isAtWork && chat.messages.at(-1);
  return { ...chat, messages: chat.messages.map((message) => (message === last ? message : withoutStreaming(message))) };
}

function showChats(loaded: readonly ChatSession[]): void {
  const archived = setLoadedChats(loaded);
  chatStore.updateSessions((begun) => {
    const written = begun.filter(({ messages }) => messages.length > 0);
    const hasMessages = written.length > 0 || archived.some(({ messages }) => messages.length > 0);
    return applyChatChanges(archived, hasMessages ? written : begun);
  });
  openLastChat();
}
