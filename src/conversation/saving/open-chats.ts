import { pause } from "#common/pause.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { chatStore, findSession } from "../session/chat-store.ts";
import type { ChatSession, ListedChat } from "../session/chat-types.ts";
import { withEndedReplies } from "./load-chats.ts";
import { followReplies } from "./replies-elsewhere.ts";
import { takeOverMessages } from "./saved-chats.ts";
import { loadArchivedChats } from "./session-storage.ts";

const retryMs = 1_000;
const opening = new Map<string, Promise<void>>();

/**
 * The chat with its messages, which come from the archive where it is still closed; a chat that can't be read yet is
 * tried again. Undefined when the chat is gone.
 */
export async function openChat(chat: ListedChat | undefined): Promise<ChatSession | undefined> {
  if (!chat || chat.messages) return chat;
  await fetchMessages([chat.id]);
  return openChat(findSession(chat.id));
}

/** The same for several. */
export async function openChats(chats: readonly ListedChat[]): Promise<ChatSession[]> {
  await fetchMessages(chats.flatMap(({ id, messages }) => (messages ? [] : id)));
  return chats.map(({ id }) => findSession(id)).filter((chat) => chat?.messages !== undefined);
}

/** Opens those in which the record of a message has this text, such as `"planId":"…"` of a card. */
export async function openChatsNaming(text: string): Promise<void> {
  await openChats(await findChatsNaming(text));
}

/** With `withCold`, also those whose message with this text has left their list. */
export async function findChatsNaming(text: string, withCold = false): Promise<ListedChat[]> {
  const ids = new Set(await getShellBridge()?.chatArchiveFindNaming?.(text, withCold).catch((error: unknown) => {
    console.error("[DaraVor Chat] the archive could not be searched", error);
    return [];
  }));
  return chatStore.getState().sessions.filter(({ id }) => ids.has(id));
}

/** The chat on screen shows its messages. Gives back what ends that. */
export function openChatOnScreen(): () => void {
  const open = () => void openChat(findSession(chatStore.getState().activeSessionId));
  open();
  return chatStore.subscribe(open);
}

async function fetchMessages(chatIds: readonly string[]): Promise<void> {
  const unasked = chatIds.filter((id) => !opening.has(id));
  if (unasked.length > 0) {
    const fetched = fetchUntilThere(unasked).finally(() => unasked.forEach((id) => opening.delete(id)));
    for (const id of unasked) opening.set(id, fetched);
  }
  await Promise.all(chatIds.map((id) => opening.get(id)));
}

async function fetchUntilThere(chatIds: string[]): Promise<void> {
  const chats = await loadArchivedChats(chatIds).then(withEndedReplies).catch((error: unknown) => {
    console.error("[DaraVor Chat] the messages of a chat could not be loaded; the studio tries again", error);
    return null;
  });
  if (!chats) {
    await pause(retryMs);
    const wanted = chatIds.filter((id) => findSession(id));
    return wanted.length > 0 ? fetchUntilThere(wanted) : undefined;
  }
  for (const id of chatIds) takeOverMessages(id, chats.find((chat) => chat.id === id));
  followReplies(chats);
}
