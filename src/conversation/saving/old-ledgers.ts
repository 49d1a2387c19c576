import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { forgetMissionLedger, ledgersBeyond } from "../ledger/mission-ledger.ts";
import { chatStore, findSession } from "../session/chat-store.ts";

const mostAtHand = 150;
const atOnce = 50;

/**
 * Moves ledgers that weren't used for long to their chats in the archive. To be called when all is saved: a ledger leaves
 * the page's store only once the archive has it.
 */
export function archiveOldLedgers(): void {
  if (!getShellBridge()?.chatArchiveListSessions) return;
  const { activeSessionId, busySessionId } = chatStore.getState();
  const isAtRest = (id: string) => id !== activeSessionId && id !== busySessionId && findSession(id) !== undefined;
  for (const ledger of ledgersBeyond(mostAtHand).filter(({ sessionId }) => isAtRest(sessionId)).slice(0, atOnce)) {
    const { sessionId, updatedAt } = ledger;
    // Somebody has only asked for one that was never begun: the chat may have another in the archive.
    if (updatedAt === 0 || findSession(sessionId)?.missionLedger?.updatedAt === updatedAt) forgetMissionLedger(sessionId);
    else chatStore.updateSession(sessionId, (chat) => ({ ...chat, missionLedger: ledger }));
  }
}
