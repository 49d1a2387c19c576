import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { chatStore, getCurrentChatSessionId } from "../session/chat-store.ts";
import type { ChatSession, ListedChat } from "../session/chat-types.ts";
import { findChatsAtWork } from "../session/chats-at-work.ts";
import { applyChatChanges, asChange, withoutStreaming } from "./chat-changes.ts";
import { followReplies } from "./replies-elsewhere.ts";
import { findUnsavedChange, hasMessages, idsOfChatsHere, openLastChat, setLoadedChats, showFirstChat, takeOverMissed } from "./saved-chats.ts";
import { listArchivedChats, loadArchivedChats, noteLastChats } from "./session-storage.ts";

const retryMs = 3_000;

/**
 * Brings the archived chats into the chat store, beside those that were begun meanwhile. When the
 * archive can't be read, this ends all the same and tries again until it can.
 */
export async function loadChats(): Promise<void> {
  try {
    // Asked for first, the chat on screen doesn't wait for a list of thousands.
    const onScreen = loadFirstChat(getCurrentChatSessionId());
    const [first, listed] = await Promise.all([onScreen, listArchivedChats().then(withEndedReplies)]);
    const chats = listed.map((chat) => (chat.id === first?.id ? first : chat));
    showChats(chats);
    noteLastChats();
    followReplies(chats.map(asChange));
  } catch (error) {
    console.error("[DaraVor Chat] the chats could not be loaded; the studio tries again", error);
    setTimeout(() => void loadChats(), retryMs);
  }
  chatStore.endLoading();
}

/** Shows the chat before the others, where these come without their messages. */
async function loadFirstChat(chatId: string): Promise<ChatSession | undefined> {
  if (!chatId || !getShellBridge()?.chatArchiveListSessions) return undefined;
  const [chat] = await withEndedReplies(await loadArchivedChats([chatId]));
  if (chat) showFirstChat(chat);
  return chat;
}

/** Takes over what other browsers have saved while the host could not tell this window. */
export async function loadMissedChats(): Promise<void> {
  try {
    const [listed, open] = await Promise.all([listArchivedChats(), loadArchivedChats(idsOfChatsHere())]);
    const openById = new Map(open.map((chat) => [chat.id, chat]));
    const archived = listed.map((chat) => openById.get(chat.id) ?? chat);
    takeOverMissed(archived);
    followReplies(archived.map(asChange));
  } catch (error) {
    console.error("[DaraVor Chat] what other browsers have saved could not be loaded", error);
  }
}

/** In a chat in which another window is at work, the last reply is still being written. */
export async function withEndedReplies<Chat extends ListedChat>(chats: readonly Chat[]): Promise<Chat[]> {
  if (!chats.some(({ messages }) => messages?.some(({ isStreaming }) => isStreaming))) return [...chats];
  // Asked for after the chats: a window is at work before it saves the first of it.
  const atWork = await findChatsAtWork();
  return chats.map((chat) => {
    const last = atWork.has(chat.id) && chat.messages?.at(-1);
    return chat.messages ? { ...chat, messages: chat.messages.map((message) => (message === last ? message : withoutStreaming(message))) } : chat;
  });
}

function showChats(loaded: readonly ListedChat[]): void {
  const { sessions: begun } = chatStore.getState();
  const written = begun.filter(hasMessages);
  // The one that was shown first counts as saved, unless something was changed in it since.
  const changes = new Map(begun.map((chat) => [chat, findUnsavedChange(chat)]));
  const archived = setLoadedChats(loaded);
  const kept = written.length > 0 || archived.some(hasMessages) ? written : begun;
  chatStore.updateSessions(() => applyChatChanges(archived, kept.flatMap((chat) => changes.get(chat) ?? [])));
  openLastChat();
}
