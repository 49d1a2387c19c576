import { chatStore } from "#conversation/session/chat-store.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { stopAllActivity } from "../stop-all-activity.ts";

export function renameChatSession(sessionId: string, title: string): void {
  const name = title.trim();
  if (name) chatStore.updateSession(sessionId, (session) => ({ ...session, title: name, isUntitled: false }));
}

/** Opens the newest of the others where the chat was the one on screen. */
export function deleteChatSession(sessionId: string): void {
  if (getRunningTurn()?.sessionId === sessionId) stopAllActivity();
  chatStore.updateSessions((sessions) => sessions.filter(({ id }) => id !== sessionId));
  const { sessions, activeSessionId } = chatStore.getState();
  if (activeSessionId === sessionId) chatStore.setActiveSession(sessions[0]?.id ?? "");
}
