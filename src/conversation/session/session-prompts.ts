import { errandOf } from "#common/guards/owner/errand.ts";
import { findLastGenuineUserGoal } from "#common/guards/routing/turn-goal.ts";
import { promptUserText } from "../ledger/prompt-user-text.ts";
import { getTaskAtWork } from "../limits/task-facts.ts";
import { findSession, getCurrentChatSessionId } from "./chat-store.ts";

/** The chat that this window's running turn belongs to: the owner may be looking at another one meanwhile. */
export function getTurnSessionId(): string {
  return getTaskAtWork()?.sessionId || getCurrentChatSessionId() || "default_session";
}

const pinnedPrompts = new Map<string, string>();
/** The same, but for an answer what it goes on with. */
const pinnedGoals = new Map<string, string>();

/** What the owner has typed in each chat since the studio was opened. */
const ownersChats = new Map<string, readonly string[]>();
const mostPrompts = 100;

/** The chats whose running turn a coding program, another window or the studio itself has begun. */
const othersTurns = new Set<string>();

/** What the running turn of a chat is about; each turn sets its own, and "" takes it away. */
export function setPinnedPrompt(sessionId: string, text: string, { isOwners = true, goal = text } = {}): void {
  pinnedPrompts.set(sessionId, text.trim() && text);
  pinnedGoals.set(sessionId, goal);
  if (isOwners) othersTurns.delete(sessionId);
  else othersTurns.add(sessionId);
  const own = isOwners ? promptUserText(text) : "";
  if (own) ownersChats.set(sessionId, [...(ownersChats.get(sessionId) ?? []).filter((earlier) => earlier !== own), own].slice(-mostPrompts));
}

export function getPinnedPrompt(sessionId: string): string {
  return pinnedPrompts.get(sessionId) ?? "";
}

export function getPinnedGoal(sessionId: string): string {
  return pinnedGoals.get(sessionId) ?? "";
}

export function getLastRecordedUserPrompt(sessionId: string): string {
  return getPinnedPrompt(sessionId) || findLastGenuineUserGoal(findSession(sessionId)?.messages ?? []);
}

/** What the owner himself has typed for the running turn; "" where it isn't his. Only this can approve anything. */
export function getOwnersWords(sessionId: string): string {
  return othersTurns.has(sessionId) ? "" : promptUserText(getLastRecordedUserPrompt(sessionId));
}

/** What he wants at the moment: his latest prompt, with those that it only goes on with. */
export function getOwnersTask(sessionId: string): string {
  const latest = getOwnersWords(sessionId);
  const prompts = [...(ownersChats.get(sessionId) ?? []).filter((prompt) => prompt !== latest), latest];
  return prompts.slice(Math.max(0, prompts.findLastIndex((prompt) => errandOf(prompt) !== null))).join("\n");
}

/** What he has typed in the chat before, the latest last. */
export function getEarlierPrompts(sessionId: string): string[] {
  const latest = getOwnersWords(sessionId);
  return (ownersChats.get(sessionId) ?? []).filter((prompt) => prompt !== latest);
}

/** The same of all his turns in the chat. */
export function getOwnersChat(sessionId: string): string {
  return [...(ownersChats.get(sessionId) ?? []), getOwnersWords(sessionId)].join("\n");
}
