import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { evictOverflowMessages } from "../memory/cold-eviction.ts";
import { warmWindow } from "../memory/memory-limits.ts";
import { chatStore } from "../session/chat-store.ts";
import type { ChatSession } from "../session/chat-types.ts";
import { countStoredCharacters } from "./session-storage.ts";

/** A chat grows this far beyond its window, so that what is archived together is more than one question. */
const slack = 20;
const shortWindow = 12;
/** Browsers give a page some five million characters, of which the settings and all else need their share. */
const mostCharacters = 3_000_000;

/** Moves the beginning of one long chat to the cold archive. */
export function applyWarmWindow(): void {
  const overlong = idleChatsLongerThan(warmWindow + slack)[0];
  if (overlong) void evictOverflowMessages(overlong);
  else if (countStoredCharacters() > mostCharacters) makeRoom();
}

/** Shortens the chat that was used longest ago, for the others to find room in the page's own store. */
export function makeRoom(): void {
  if (getShellBridge()?.chatArchiveSaveSessions) return;
  const longChats = idleChatsLongerThan(shortWindow);
  const chat = longChats.findLast(({ id }) => id !== chatStore.getState().activeSessionId) ?? longChats[0];
  if (chat) void evictOverflowMessages(chat, shortWindow);
}

/** A closed chat was short enough when its last window closed. */
function idleChatsLongerThan(length: number): ChatSession[] {
  const { sessions, busySessionId } = chatStore.getState();
  return sessions.filter((chat) => chat.messages !== undefined).filter(({ id, messages }) => messages.length > length && id !== busySessionId);
}
