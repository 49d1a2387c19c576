import { z } from "zod";
import { redactSecrets } from "#common/guards/data-safety/redact-secrets.ts";
import { isRecord } from "#common/is-record.ts";
import { chatChangeSchema, type TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { withoutTypedPasswords } from "#common/vault/typed-passwords.ts";
import { getColdArchive } from "#conversation/memory/cold-archive.ts";
import type { ChatChange } from "#conversation/saving/chat-changes.ts";
import { hasMessages, takeOverSaved, wasDeleted } from "#conversation/saving/saved-chats.ts";
import { archiveChatChanges, listArchivedChats, loadArchivedChats, withStoredFiles } from "#conversation/saving/session-storage.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage, ChatSession } from "#conversation/session/chat-types.ts";
import { sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";

const messageSchema = z.looseObject({ id: z.string().min(1), role: z.enum(["user", "assistant", "system"]), content: z.string(), timestamp: z.number() });
const capsuleSchema = z.looseObject({ missionId: z.string(), sessionId: z.string(), archivedAt: z.number() });
export const savedChatSchema = chatChangeSchema.extend({
  title: z.string(),
  createdAt: z.number(),
  updatedAt: z.number(),
  messages: entriesOf(messageSchema),
  coldMessages: entriesOf(messageSchema).catch([]),
  capsules: entriesOf(capsuleSchema).catch([]),
}) as unknown as z.ZodType<SavedChat>;

/** A chat in a file, with what has left its list for the cold archive. */
export interface SavedChat extends ChatSession {
  coldMessages: ChatMessage[];
  capsules: TaskCapsule[];
}

export interface ComparedChats {
  /** They aren't here, or have only their beginning here: then with the messages behind it. */
  missing: readonly SavedChat[];
  /** The owner has deleted them here. */
  deleted: readonly SavedChat[];
}

const [chatsAtOnce, coldAtOnce] = [50, 500];
/** In characters: a photo from a phone has more, a picture of a page mostly less. */
const [longestPicture, allPictures] = [400_000, 100_000_000];

/** Those on the list, the last used first. */
export async function readOwnersChats(): Promise<SavedChat[]> {
  const ids = (await listArchivedChats()).filter((chat) => !wasDeleted(chat) && hasMessages(chat)).map(({ id }) => id);
  const chats: SavedChat[] = [];
  let room = allPictures;
  const withoutLarge = ({ dataUrl = "", mediaUrl: _there, filePath: _path, keyframes: _frames, ...rest }: ChatAttachment): ChatAttachment => {
    if (!dataUrl.startsWith("data:") || dataUrl.length > Math.min(longestPicture, room)) return rest;
    room -= dataUrl.length;
    return { ...rest, dataUrl };
  };
  const forFile = (messages: readonly ChatMessage[]) =>
    messages.map((message) => withoutSecrets(message.attachments ? { ...message, attachments: message.attachments.map(withoutLarge) } : message));
  for (let from = 0; from < ids.length; from += chatsAtOnce) {
    for (const { messages, ...facts } of await loadArchivedChats(ids.slice(from, from + chatsAtOnce))) {
      const coldMessages = facts.coldMessageCount ? await readColdMessages(facts.id) : [];
      const { capsules } = facts.coldMessageCount ? await getColdArchive().getCapsules({ sessionId: facts.id }) : { capsules: [] };
      chats.push({ ...withoutSecrets({ ...facts, capsules }), messages: forFile(messages), coldMessages: forFile(coldMessages) });
    }
  }
  return chats;
}

export async function compareChats(chats: readonly SavedChat[]): Promise<ComparedChats> {
  const listed = new Map((await listArchivedChats()).map((chat) => [chat.id, chat]));
  const unknown = chats.filter(({ id }) => !listed.has(id));
  // Nothing is changed by that, but the archive says of which chats it knows that they were removed.
  const { unknownChats = [] } = unknown.length > 0 ? await archiveChatChanges(unknown.map(({ id }) => ({ id })), []) : {};
  const removed = new Set(unknownChats.flatMap(({ id, isRemoved }) => (isRemoved ? id : [])));
  for (const chat of listed.values()) if (wasDeleted(chat)) removed.add(chat.id);

  const olderHere = chats.filter(({ id, updatedAt }) => !removed.has(id) && updatedAt > (listed.get(id)?.updatedAt ?? Infinity));
  const here = new Map((await loadArchivedChats(olderHere.map(({ id }) => id))).map((chat) => [chat.id, chat]));
  const goneOn = olderHere.flatMap((chat) => {
    const all = [...chat.coldMessages, ...chat.messages];
    const last = all.findIndex(({ id }) => id === here.get(chat.id)?.messages.at(-1)?.id);
    return last >= 0 && last < all.length - 1 ? { ...chat, messages: all.slice(last + 1), coldMessages: [], capsules: [] } : [];
  });
  return { missing: [...unknown.filter(({ id }) => !removed.has(id)), ...goneOn], deleted: chats.filter(({ id }) => removed.has(id)) };
}

export async function bringBackChats(chats: readonly SavedChat[]): Promise<void> {
  const known = new Map((await listArchivedChats()).map((chat) => [chat.id, chat]));
  const told: ChatChange[] = [];
  try {
    for (const { coldMessages, capsules, ...chat } of chats.map(inProjectHere)) {
      const { id, updatedAt } = chat;
      const here = known.get(id);
      // One that could still be brought back by a toast has all that it had.
      const change: ChatChange = !here ? chat : wasDeleted(here) ? { id, deletedAt: null } : { id, updatedAt, messages: chat.messages };
      const { saved, refusal } = await archiveChatChanges([change], []);
      if (saved.length === 0) throw new Error(refusal ?? "A chat could not be saved.");
      if (!here && coldMessages.length > 0) await getColdArchive().append({ sessionId: id, messages: coldMessages, capsules });
      const { messages: _stored, ...listed } = chat;
      told.push(here ? change : { ...listed, isClosed: true });
    }
  } finally {
    takeOverSaved(told);
    sendBroadcast("daravor_chats", { from: windowId, changes: told.map(withStoredFiles) });
  }
}

/** Each computer has made a project of that name for itself. */
function inProjectHere(chat: SavedChat): SavedChat {
  const { projects } = projectHub.getState();
  const { projectId, projectPath: _path, ...facts } = chat;
  if (!projectId) return chat;
  const here = projectOfChat(chat, projects);
  const moved = (message: ChatMessage): ChatMessage => {
    const { projectId: before, ...rest } = message;
    return before !== projectId ? message : { ...rest, ...(here && { projectId: here.id }) };
  };
  return {
    ...facts, ...(here && { projectId: here.id, projectPath: here.path }),
    messages: chat.messages.map(moved), coldMessages: chat.coldMessages.map(moved),
  };
}

async function readColdMessages(sessionId: string): Promise<ChatMessage[]> {
  const messages: ChatMessage[] = [];
  for (let hasMore = true; hasMore;) {
    const page = await getColdArchive().loadPage({ sessionId, offset: messages.length, limit: coldAtOnce });
    messages.unshift(...page.messages);
    hasMore = page.hasMore && page.messages.length > 0;
  }
  return messages;
}

/** The file lies open on a disk, while a chat may hold a key that a program has printed. */
function withoutSecrets<Value>(value: Value): Value;
function withoutSecrets(value: unknown): unknown {
  if (typeof value === "string") return value.startsWith("data:") ? value : redactSecrets(withoutTypedPasswords(value));
  if (Array.isArray(value)) return value.map(withoutSecrets);
  return isRecord(value) ? Object.fromEntries(Object.entries(value).map(([name, field]) => [name, withoutSecrets(field)])) : value;
}
