import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { ledgerRecordSchema } from "../ledger/ledger-record.ts";
import { bringBackLedger, forgetMissionLedger, ledgersBeyond } from "../ledger/mission-ledger.ts";
import { chatStore, findSession } from "../session/chat-store.ts";
import type { ListedChat } from "../session/chat-types.ts";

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
    if (findSession(sessionId)?.missionLedger?.updatedAt === updatedAt) forgetMissionLedger(sessionId);
    else chatStore.updateSession(sessionId, (chat) => ({ ...chat, missionLedger: ledger }));
  }
}

/** The chat is open again. */
export function takeBackLedger({ missionLedger }: ListedChat): void {
  if (!missionLedger) return;
  const { data } = ledgerRecordSchema.safeParse(missionLedger);
  if (data) bringBackLedger(data);
}
