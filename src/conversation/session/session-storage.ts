import { z } from "zod";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { applyChatChanges, type ChatChange } from "./chat-changes.ts";
import type { ChatSession } from "./chat-types.ts";
import { shrinkAttachments } from "./shrink-attachments.ts";

const chatSchema = z.looseObject({
  id: z.string(),
  title: z.string(),
  createdAt: z.number(),
  updatedAt: z.number(),
  messages: z.array(
    z.looseObject({ id: z.string(), role: z.enum(["user", "assistant", "system"]), content: z.string(), timestamp: z.number() }),
  ),
});

/** Each chat has a key of its own. Beside a shell's archive these are shells, without messages. */
const storedChats = storedList<ChatSession>({
  key: "daravor_chat_sessions_v1",
  schema: chatSchema as unknown as z.ZodType<ChatSession>,
  idOf: (chat) => chat.id,
  compare: (one, other) => other.updatedAt - one.updatedAt,
});

/** Chats whose removal the shell's archive hasn't heard of yet. */
export const removedChats = storedRecord<string[]>({ key: "daravor_deleted_sessions_v1", schema: z.array(z.string()), initial: [] });

/** What the page's own store has of the chats, the last used first. */
export function loadChatSessions(): readonly ChatSession[] {
  return storedChats.getState();
}

/**
 * Stores whole chats, or what changed of them, in the page's own store: shells when the messages
 * are in the shell's archive. False when the store is full; then it has the end of these chats at most.
 */
export function saveChatSessions(
  changes: readonly ChatChange[],
  { areMessagesArchived = Boolean(getShellBridge()?.chatArchiveSaveSessions) } = {},
): boolean {
  const ids = new Set(changes.map(({ id }) => id));
  const changeThese = (change: (chat: ChatSession) => ChatSession) => (chats: readonly ChatSession[]) =>
    chats.map((chat) => (ids.has(chat.id) ? change(chat) : chat));
  const isStored = storedChats.update((chats) =>
    changeThese(areMessagesArchived ? withoutMessages : withSmallAttachments)(applyChatChanges(chats, changes)),
  );
  if (!isStored && !areMessagesArchived) storedChats.update(changeThese(endOfChat));
  return isStored;
}

function withoutMessages(chat: ChatSession): ChatSession {
  return { ...chat, messages: [] };
}

function withSmallAttachments(chat: ChatSession): ChatSession {
  const messages = chat.messages.map((message) => shrinkAttachments(message, { stored: 180_000, unstored: 220_000 }));
  return { ...chat, messages };
}

function endOfChat(chat: ChatSession): ChatSession {
  const messages = chat.messages.slice(-12).map(({ attachments: _dropped, ...message }) => message);
  return { ...chat, messages };
}
