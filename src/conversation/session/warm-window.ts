import { batchesOnTheirWay } from "../memory/archive-batches.ts";
import { evictOverflowMessages } from "../memory/cold-eviction.ts";
import { warmWindow } from "../memory/memory-limits.ts";
import { chatStore } from "./chat-store.ts";
import type { ChatSession } from "./chat-types.ts";

/** A chat grows this far beyond its window, so that what is archived together is more than one question. */
const slack = 20;
const shortWindow = 12;
/** Browsers give a page some five million characters, of which the settings and all else need their share. */
const mostCharacters = 3_000_000;

/** Moves the beginning of one overlong chat to the cold archive. */
export function applyWarmWindow(): void {
  evict(chatStore.getState().sessions.find((chat) => chat.messages.length > warmWindow + slack && isIdle(chat)), warmWindow);
}

/** Whether the chats are about to fill the page's own store. */
export function isRoomScarce(): boolean {
  const messages = chatStore.getState().sessions.flatMap((chat) => chat.messages);
  return messages.reduce((sum, { content }) => sum + content.length, 0) > mostCharacters;
}

/** Shortens the chat that was used longest ago, for others to find room in the page's store. */
export function makeRoom(): void {
  const { sessions, activeSessionId } = chatStore.getState();
  const longChats = sessions.filter((chat) => chat.messages.length > shortWindow && chat.id !== activeSessionId && isIdle(chat));
  evict(longChats.toSorted((one, other) => one.updatedAt - other.updatedAt)[0], shortWindow);
}

function evict(chat: ChatSession | undefined, window: number): void {
  if (chat) chatStore.updateSession(chat.id, (current) => evictOverflowMessages(current, window).updatedSession);
}

function isIdle({ id }: ChatSession): boolean {
  return id !== chatStore.getState().busySessionId && !batchesOnTheirWay.getState().some(({ sessionId }) => sessionId === id);
}
