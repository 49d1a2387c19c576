import { withoutNulls } from "#common/stored/without-nulls.ts";
import { messagesHere } from "../session/chat-store.ts";
import type { ChatMessage, ChatSession, ClosedChat, ListedChat } from "../session/chat-types.ts";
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
  /** The message behind which new ones came. */
  follows?: string;
  isRemoved?: boolean;
  /** All fields of a closed chat: the archive has messages that aren't named here. */
  isClosed?: boolean;
  /** `asChange` makes one of a closed chat. */
  newMessages?: never;
};

/** The chat with all that is known of it, for an archive or a window that doesn't have it. */
export function asChange(chat: ListedChat): ChatChange {
  if (chat.messages) return chat;
  const { newMessages, messages: _, ...fields } = chat;
  return { ...fields, ...(newMessages && { messages: newMessages }), isClosed: true };
}

/** What leads from one state of a chat to the next, null when nothing does. Messages count as changed when they are other objects. */
export function findChatChange(before: ListedChat | undefined, after: ListedChat): ChatChange | null {
  if (!before) return asChange(after);
  if (before === after) return null;
  const fields = Object.keys({ ...before, ...after }).filter(
    (field) => field !== "messages" && field !== "newMessages" && before[field as keyof ChatFields] !== after[field as keyof ChatFields],
  );
  const known = new Map(messagesHere(before).map((message) => [message.id, message]));
  const messages = messagesHere(after).filter((message) => known.get(message.id) !== message);
  // Of a closed chat nobody can say what is missing.
  const moved = before.messages && after.messages ? findMoved([...known.keys()], after.messages.map(({ id }) => id)) : {};
  if (fields.length + messages.length + Object.keys(moved).length === 0) return null;
  return {
    id: after.id,
    ...Object.fromEntries(fields.map((field) => [field, after[field as keyof ChatFields] ?? null])),
    ...(messages.length > 0 && { messages }),
    ...(messages.some(({ id }) => !known.has(id)) && before.messages && { follows: before.messages.at(-1)?.id }),
    ...moved,
  };
}

function findMoved(before: readonly string[], after: string[]): Pick<ChatChange, "removedMessageIds" | "messageOrder"> {
  const [known, present] = [new Set(before), new Set(after)];
  const removedMessageIds = before.filter((id) => !present.has(id));
  const appended = before.filter((id) => present.has(id)).concat(after.filter((id) => !known.has(id)));
  const isReordered = appended.some((id, index) => id !== after[index]);
  return { ...(removedMessageIds.length > 0 && { removedMessageIds }), ...(isReordered && { messageOrder: after }) };
}

/** The chat after a change; undefined when the change removes it, or comes too late for a removed one. */
export function applyChatChange(chat: ChatSession, change: ChatChange): ChatSession | undefined;
export function applyChatChange(chat: ListedChat | undefined, change: ChatChange): ListedChat | undefined;
export function applyChatChange(chat: ListedChat | undefined, change: ChatChange): ListedChat | undefined {
  const { messages: changed = [], removedMessageIds = [], messageOrder, follows: _follows, isRemoved, isClosed = false, ...fields } = change;
  if (isRemoved || (!chat && fields.createdAt === undefined)) return undefined;
  const { messages: _whole, newMessages: _new, ...before } = (chat ?? {}) as Partial<ClosedChat>;
  const facts = withoutNulls({ ...before, ...fields }) as ClosedChat;
  const byId = new Map(messagesHere(chat).map((message) => [message.id, message]));
  for (const message of changed) byId.set(message.id, message);
  for (const id of removedMessageIds) byId.delete(id);
  const messages = [...byId.values()];
  if (messageOrder) {
    const places = new Map(messageOrder.map((id, place) => [id, place]));
    messages.sort((one, other) => (places.get(one.id) ?? places.size) - (places.get(other.id) ?? places.size));
  }
  if (chat ? chat.messages : !isClosed) return { ...facts, messages };
  return messages.length > 0 ? { ...facts, newMessages: messages } : facts;
}

export function applyChatChanges(chats: readonly ListedChat[], changes: readonly ChatChange[]): readonly ListedChat[] {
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
