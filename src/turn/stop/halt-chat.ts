import { stopRemoteWork } from "../relay/remote-work.ts";
import { beginNext, getRunningTurn, takeBackPrompt } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { haltTurn } from "./halt-turn.ts";
import { takeBackBrowser } from "./stop-all-activity.ts";

/** Ends what this window does in one chat, and gives back what waits there. All other chats' work goes on. */
export function haltChat(sessionId: string, ...[reason, rest]: Parameters<typeof haltTurn>): void {
  for (const prompt of turnState.getState().waitingPrompts.toReversed()) {
    if (prompt.sessionId === sessionId) takeBackPrompt(prompt.id);
  }
  if (getRunningTurn()?.sessionId === sessionId) {
    haltTurn(reason, { ...rest, inChat: sessionId });
    takeBackBrowser();
    beginNext();
  }
  stopRemoteWork(sessionId);
}
