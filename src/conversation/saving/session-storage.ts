import { z } from "zod";
import type { ArchivedChatChange, ArchivedListEntry, ArchivedSession, SavedNote, UnknownChat } from "#common/operations/chat-archive-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { runStepWithTimeout } from "#common/run-with-timeout.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { chatStore, findSession, getCurrentChatSessionId } from "../session/chat-store.ts";
import type { ChatMessage, ChatSession, ClosedChat, ListedChat } from "../session/chat-types.ts";
import { applyChatChange, type ChatChange } from "./chat-changes.ts";
import { shrinkAttachments } from "./shrink-attachments.ts";

const answerLimitMs = 15_000;
/** More than fit on a screen. */
const mostNoted = 100;

const messageSchema = z.looseObject({
  id: z.string(), role: z.enum(["user", "assistant", "system"]), content: z.string(), timestamp: z.number(),
});
const chatSchema = z.looseObject({
  id: z.string(),
  title: z.string(),
  createdAt: z.number(),
  updatedAt: z.number(),
  messages: entriesOf(messageSchema),
});

const key = "daravor_chat_sessions_v1";
const storedChats = storedList<ChatSession>({
  key,
  schema: chatSchema as unknown as z.ZodType<ChatSession>,
  idOf: (chat) => chat.id,
  compare: (one, other) => other.updatedAt - one.updatedAt,
});

/** The chats, without their messages where the shell's archive can give those later. Rejects while it can't be read. */
export async function listArchivedChats(): Promise<readonly ListedChat[]> {
  const list = getShellBridge()?.chatArchiveListSessions;
  if (!list) return loadArchivedChats();
  return (await list()).map((chat) => (chat.messages ? withReadableParts({ ...chat, messages: chat.messages }) : withFacts(chat)));
}

/** These chats with their messages, all of them when none are named; what the archive doesn't have is left out. */
export async function loadArchivedChats(chatIds?: string[]): Promise<readonly ChatSession[]> {
  const load = getShellBridge()?.chatArchiveLoadSessions;
  if (load) return (await (chatIds ? load(chatIds) : load())).map(withReadableParts);
  return chatIds ? loadChatSessions().filter(({ id }) => chatIds.includes(id)) : loadChatSessions();
}

/** Damage to one message, or to what is known of the chat, doesn't hide the others. */
function withReadableParts(chat: ArchivedSession): ChatSession {
  const messages = readableOf(chat.messages);
  return { ...withFacts(chat, messages.at(-1)?.timestamp), messages };
}

function readableOf(messages: ArchivedSession["messages"]): ChatMessage[] {
  return messages.filter((message) => messageSchema.safeParse(message).success) as unknown as ChatMessage[];
}

function withFacts(archived: ArchivedListEntry, lastUse = archived.updatedAt ?? 0): ClosedChat {
  const { messages: _, ...chat } = archived;
  return { title: "Restored chat", botId: "", provider: "", model: "", createdAt: lastUse, updatedAt: lastUse, ...chat, id: chat.id };
}

interface ArchiveAnswer {
  /** What is safe now: the shell has confirmed it, or the page's store had room. */
  saved: readonly ChatChange[];
  /** Chats that the shell's archive doesn't have. */
  unknownChats?: readonly UnknownChat[];
  /** What other windows have written there just before. */
  missed?: readonly ChatChange[];
  /** Why the rest isn't. */
  refusal?: string;
}

/** Stores changes, which are the last part of these notes. */
export async function archiveChatChanges(changes: readonly ChatChange[], notes: readonly SavedNote[]): Promise<ArchiveAnswer> {
  const save = getShellBridge()?.chatArchiveSaveSessions;
  if (!save) {
    const saved = saveChatSessions(changes);
    return saved.length < changes.length ? { saved, refusal: "The browser has no more room for them." } : { saved };
  }
  const archived = changes.map(withStoredFiles);
  const result = await runStepWithTimeout(() => save(archived, [...notes]), { timeoutMs: answerLimitMs });
  if (!result.ok) {
    const refusal = result.error ?? "No answer.";
    console.error("[DaraVor Chat] the chats could not be archived; the studio tries again.", refusal);
    return { saved: [], refusal };
  }
  const { unknownChats = [], missed = [] } = result.value ?? {};
  const saved = changes.filter(({ id }) => !unknownChats.some((chat) => chat.id === id));
  saveChatSessions(saved);
  return { saved, unknownChats, missed: missed.map((change) => ({ ...change, messages: readableOf(change.messages) })) };
}

/** As the archive and the other windows take it: with the addresses of large files that the host has stored. */
export function withStoredFiles(change: ChatChange): ArchivedChatChange {
  return shrinkFiles(change, Infinity) as unknown as ArchivedChatChange;
}

/** What the page's own store has of the chats, the last used first: some titles where the shell's archive has those. */
export function loadChatSessions(): readonly ChatSession[] {
  return storedChats.getState();
}

/** Whether the chat that was on screen last has been written in, as far as the page's own store tells. */
export function wasLastChatWrittenIn(): boolean {
  const chats = loadChatSessions();
  const last = chats.find(({ id }) => id === getCurrentChatSessionId()) ?? chats[0];
  return last !== undefined && last.updatedAt > last.createdAt;
}

/** Gives back the changes that found room in the page's own store. */
export function saveChatSessions(changes: readonly ChatChange[]): readonly ChatChange[] {
  if (getShellBridge()?.chatArchiveSaveSessions) {
    noteLastChats();
    return changes;
  }
  return changes.filter((change) => {
    const isMeant = ({ id }: ChatSession) => id === change.id;
    const before = storedChats.getState().find(isMeant);
    const isStored = storedChats.update((chats) => {
      const changed = applyChatChange(chats.find(isMeant), change);
      return [...chats.filter((chat) => !isMeant(chat)), ...(changed?.messages ? [withSmallAttachments(changed)] : [])];
    });
    // The list would go on with what it could not store, and the next change with it.
    if (!isStored) storedChats.update((chats) => [...chats.filter((chat) => !isMeant(chat)), ...(before ? [before] : [])]);
    return isStored;
  });
}

/** How much of the page's store the chats take up. */
export function countStoredCharacters(): number {
  return keyValueStore.keysBelow(key).reduce((sum, chatKey) => sum + (keyValueStore.read(chatKey) ?? "").length, 0);
}

/** The page shows the titles of these until the shell's archive has answered, which has them all. */
export function noteLastChats(): void {
  if (!getShellBridge()?.chatArchiveSaveSessions) return;
  storedChats.update((noted) => {
    const known = new Map(noted.map((chat) => [chat.id, chat]));
    const last = chatStore.getState().sessions.slice(0, mostNoted).map((chat) => {
      // As the store gives it back, with its fields in the same order.
      const [before, now] = [known.get(chat.id), chatSchema.parse(withoutMessages(chat)) as unknown as ChatSession];
      return before && JSON.stringify(before) === JSON.stringify(now) ? before : now;
    });
    // Written while there was no shell, they stand nowhere else.
    const own = noted.filter(({ id, messages }) => messages.length > 0 && !findSession(id));
    return [...last, ...own];
  });
}

function withoutMessages(chat: ListedChat): ChatSession {
  const { newMessages: _, missionLedger: _ledger, ...facts } = { newMessages: undefined, ...chat };
  return { ...facts, messages: [] };
}

export function withSmallAttachments<Chat extends { messages?: ChatMessage[] }>(chat: Chat): Chat {
  return shrinkFiles(chat, 220_000);
}

function shrinkFiles<Chat extends { messages?: ChatMessage[] }>(chat: Chat, unstored: number): Chat {
  const messages = chat.messages?.map((message) => shrinkAttachments(message, { stored: 180_000, unstored }));
  return messages ? { ...chat, messages } : chat;
}
