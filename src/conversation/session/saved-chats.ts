import { batchesOnTheirWay } from "../memory/archive-batches.ts";
import { applyChatChange, applyChatChanges, findChatChange, type ChatChange } from "./chat-changes.ts";
import { chatStore, findSession } from "./chat-store.ts";
import type { ChatSession } from "./chat-types.ts";

/** The chats as they are stored, by id. */
let saved = new Map<string, ChatSession>();
let isLoaded = false;

export function setLoadedChats(chats: readonly ChatSession[]): void {
  saved = new Map(chats.map((chat) => [chat.id, chat]));
  isLoaded = true;
}

export function areChatsLoaded(): boolean {
  return isLoaded;
}

/** What the chats of this window have beyond the stored ones. */
export function findUnsavedChanges(): ChatChange[] {
  const { sessions } = chatStore.getState();
  const present = new Set(sessions.map(({ id }) => id));
  const removed = [...saved.keys()].filter((id) => !present.has(id));
  return [
    ...removed.map((id) => ({ id, isRemoved: true })),
    ...sessions.map((session) => findChatChange(saved.get(session.id), withBatches(session))).filter((change) => change !== null),
  ];
}

/** Whether a change is no more than text that streams in; the next one will have it too. */
export function isOnlyStreaming({ id, messages = [], ...rest }: ChatChange): boolean {
  const known = saved.get(id)?.messages ?? [];
  const isStreamed = messages.every((message) => message.isStreaming && known.some((other) => other.id === message.id));
  return messages.length > 0 && isStreamed && Object.keys(rest).length === 0;
}

/** Counts these chats as saved as they stand; gives back what undoes that when they could not be stored after all. */
export function countAsSaved(ids: readonly string[]): () => void {
  const before = ids.map((id) => [id, saved.get(id)] as const);
  for (const id of ids) {
    const session = findSession(id);
    setSaved(id, session && withBatches(session));
  }
  return () => before.forEach(([id, chat]) => setSaved(id, chat));
}

export function setSaved(id: string, chat: ChatSession | undefined): void {
  if (chat) saved.set(id, chat);
  else saved.delete(id);
}

/** Takes over what another window has saved. What is unsaved here is done again on top of it. */
export function takeOverChanges(changes: readonly ChatChange[]): void {
  if (!isLoaded) return;
  const ids = new Set(changes.map(({ id }) => id));
  const own = findUnsavedChanges().filter(({ id }) => ids.has(id));
  for (const change of changes) setSaved(change.id, applyChatChange(saved.get(change.id), change));
  chatStore.updateSessions((sessions) => applyChatChanges(applyChatChanges(sessions, changes), own));
  const isUnsaved = new Set(own.map(({ id }) => id));
  countAsSaved([...ids].filter((id) => !isUnsaved.has(id)));
  const { sessions, activeSessionId } = chatStore.getState();
  if (!sessions.some(({ id }) => id === activeSessionId)) chatStore.setActiveSession(sessions[0]?.id ?? "");
}

/** Messages on their way to the cold archive stay stored here until they are there. */
function withBatches(session: ChatSession): ChatSession {
  const batches = batchesOnTheirWay.getState().filter(({ sessionId }) => sessionId === session.id);
  if (batches.length === 0) return session;
  const present = new Set(session.messages.map(({ id }) => id));
  const leaving = batches.flatMap(({ messages }) => messages).filter(({ id }) => !present.has(id));
  return { ...session, messages: [...leaving, ...session.messages] };
}
