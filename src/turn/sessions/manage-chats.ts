import { forgetMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { stopAllActivity } from "../stop/stop-all-activity.ts";
import { getRunningTurn, takeBackPrompt } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";

export function renameChatSession(sessionId: string, title: string): void {
  const name = title.trim();
  if (name) chatStore.updateSession(sessionId, (session) => ({ ...session, title: name, isUntitled: false }));
}

export function deleteChatSession(sessionId: string): void {
  chatStore.updateSessions((sessions) => sessions.filter(({ id }) => id !== sessionId));
  forgetMissionLedger(sessionId);
}

/** A chat that goes takes its turn along, also when another window deletes it. Gives back what ends that. */
export function endTurnsOfDeletedChats(): () => void {
  let known = chatStore.getState().sessions;
  return chatStore.subscribe(({ sessions }) => {
    const before = known;
    known = sessions;
    if (sessions.length >= before.length) return;
    const present = new Set(sessions.map(({ id }) => id));
    for (const { id } of before) if (!present.has(id)) endTurns(id);
  });
}

function endTurns(sessionId: string): void {
  for (const prompt of turnState.getState().waitingPrompts.toReversed()) {
    if (prompt.sessionId === sessionId) takeBackPrompt(prompt.id);
  }
  if (getRunningTurn()?.sessionId === sessionId) stopAllActivity();
}
