import type { ChatMessage, ChatSession } from "../session/chat-types.ts";
import { stoppedCouncil } from "../session/stopped-council.ts";

type ChatFields = Omit<ChatSession, "id" | "messages">;

/**
 * What changed of a chat, as the shell's archive and the other windows take it: what isn't named
 * stays, and a field that is null goes. A whole chat is a change too.
 */
export type ChatChange = { [Field in keyof ChatFields]?: ChatFields[Field] | null } & {
  id: string;
  /** The new and the changed ones. */
  messages?: ChatMessage[];
  removedMessageIds?: string[];
  /** All ids as they stand, when a message came anywhere but at the end. */
  messageOrder?: string[];
  isRemoved?: boolean;
};

/** What leads from one state of a chat to the next, null when nothing does. Messages count as changed when they are other objects. */
export function findChatChange(before: ChatSession | undefined, after: ChatSession): ChatChange | null {
  if (!before) return after;
  if (before === after) return null;
  const fields = Object.keys({ ...before, ...after }).filter(
    (field) => field !== "messages" && before[field as keyof ChatSession] !== after[field as keyof ChatSession],
  );
  const known = new Map(before.messages.map((message) => [message.id, message]));
  const messages = after.messages.filter((message) => known.get(message.id) !== message);
  const ids = after.messages.map(({ id }) => id);
  const present = new Set(ids);
  const removedMessageIds = [...known.keys()].filter((id) => !present.has(id));
  const appended = [...known.keys()].filter((id) => present.has(id)).concat(ids.filter((id) => !known.has(id)));
  const isReordered = appended.some((id, index) => id !== ids[index]);
  if (fields.length + messages.length + removedMessageIds.length === 0 && !isReordered) return null;
  return {
    id: after.id,
    ...Object.fromEntries(fields.map((field) => [field, after[field as keyof ChatSession] ?? null])),
    ...(messages.length > 0 && { messages }),
    ...(removedMessageIds.length > 0 && { removedMessageIds }),
    ...(isReordered && { messageOrder: ids }),
  };
}

/** The chat after a change; undefined when the change removes it, or comes too late for a removed one. */
export function applyChatChange(chat: ChatSession | undefined, change: ChatChange): ChatSession | undefined {
  const { messages = [], removedMessageIds = [], messageOrder, isRemoved, ...fields } = change;
  if (isRemoved || (!chat && fields.createdAt === undefined)) return undefined;
  const all = Object.entries({ ...chat, ...fields }).filter(([, value]) => value !== null);
  const byId = new Map((chat?.messages ?? []).map((message) => [message.id, message]));
  for (const message of messages) byId.set(message.id, message);
  for (const id of removedMessageIds) byId.delete(id);
  const kept = [...byId.values()];
  if (messageOrder) {
    const places = new Map(messageOrder.map((id, place) => [id, place]));
    kept.sort((one, other) => (places.get(one.id) ?? places.size) - (places.get(other.id) ?? places.size));
  }
  return { ...(Object.fromEntries(all) as unknown as ChatSession), messages: kept };
}

export function applyChatChanges(chats: readonly ChatSession[], changes: readonly ChatChange[]): readonly ChatSession[] {
  const byId = new Map(chats.map((chat) => [chat.id, chat]));
  for (const change of changes) {
    const next = applyChatChange(byId.get(change.id), change);
    if (next) byId.set(change.id, next);
    else byId.delete(change.id);
  }
  return [...byId.values()];
}

/** What was streaming when its window closed ended there, in the middle. */
export function withoutStreaming(message: ChatMessage): ChatMessage {
  if (!message.isStreaming) return message;
  const { isStreaming: _ended, liveStepStatus: _gone, planReviewCouncil: run, ...rest } = message;
  return { ...rest, isStopped: true, ...(run && { planReviewCouncil: stoppedCouncil(run) }) };
}
