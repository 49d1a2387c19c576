/*
 * Counts a compaction in the ledger, then returns a shorter history, led by the ledger's prompt
 * block, and a banner for it.
 */
import { middleCut } from "#common/text/middle-cut.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import { newMessageId } from "../session/message-id.ts";
import { buildPinnedLedgerBlock } from "./ledger-prompt.ts";
import { changeMissionLedger } from "./mission-ledger.ts";

/** Puts the ledger and the last few messages in place of a history that has grown too long. */
export function compactWithLedger(
  sessionId: string | undefined,
  messages: readonly ChatMessage[],
): { compactedMessages: ChatMessage[]; summaryBanner: string } {
  // The count goes up before anything is written, so the first compaction calls itself #1 in both
  // the message and the banner.
  const ledger = changeMissionLedger(sessionId, (current) => ({ ...current, compactCount: current.compactCount + 1 }));
  const { compactCount, hardConstraints, watchedVideos } = ledger;
  const restoration: ChatMessage = {
    id: newMessageId("compact_ledger"),
    role: "user",
    content: `[🗜️ POST-COMPACT STATE RESTORATION (Compact #${compactCount})]\n${buildPinnedLedgerBlock(sessionId)}`,
    timestamp: Date.now(),
  };
  // At most four messages stay, without their attachments. One of 1801 characters becomes the
  // first 1200, the five-character note and the last 450, which makes 1655.
  const kept = messages.slice(-4).map(({ attachments: _dropped, ...message }) => ({
    ...message,
    content: middleCut(message.content, { head: 1200, tail: 450, limit: 1800, note: () => "\n...\n" }),
  }));
  return {
    compactedMessages: [restoration, ...kept],
    summaryBanner: `🗜️ **Context Compacted (Compact #${compactCount})** — Preserved pinned goal, ${hardConstraints.length} session constraint(s), and ${Object.keys(watchedVideos).length} watched video receipt(s) in \`<pinned_task_ledger>\`.`,
  };
}
