import type { TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { createId } from "#common/ids.ts";
import type { MissionLedger } from "../ledger/ledger-record.ts";
import type { ChatMessage, ChatSession } from "../session/chat-types.ts";
import { newMessageId } from "../session/message-id.ts";
import { appendToColdArchive, canArchive } from "./archive-batches.ts";
import { warmTail, warmWindow } from "./memory-limits.ts";
import { buildTaskCapsule } from "./task-capsule.ts";

export interface ColdEvictionResult {
  updatedSession: ChatSession;
  evictedMessages: ChatMessage[];
  capsule: TaskCapsule | null;
}

/** Moves what is older than the warm window to the archive, which goes on in the background. */
export function evictOverflowMessages(session: ChatSession, window = warmWindow): ColdEvictionResult {
  const kept = session.messages.slice(-window);
  if (session.messages.length <= window || !canArchive()) return unchanged(session);
  const archived = session.messages.slice(0, -window).filter(({ isColdReceipt }) => !isColdReceipt);
  const capsule = archived.length > 0 ? buildTaskCapsule({ sessionId: session.id, messages: archived }) : null;
  return evict(session, archived, kept, capsule);
}

/** After a finished task: keeps its end and leaves a note in place of the rest. */
export function evictToColdStorage({
  session,
  warmTailCount = warmTail,
  ledger,
  finalSummaryText,
}: {
  session: ChatSession;
  warmTailCount?: number;
  ledger?: MissionLedger;
  finalSummaryText?: string;
}): ColdEvictionResult {
  const tailCount = Math.min(Math.max(warmTailCount, 4), 12);
  const tail = session.messages.slice(-tailCount);
  const archived = session.messages.slice(0, -tailCount).filter(({ isColdReceipt }) => !isColdReceipt);
  if (session.messages.length <= tailCount + 2 || archived.length === 0) return evictOverflowMessages(session);
  if (!canArchive()) return unchanged(session);

  const messages = [...archived, ...tail.slice(-2)];
  const capsule = buildTaskCapsule({ sessionId: session.id, messages, ledger, finalSummaryText });
  const { missionId, goalSummary, domainScope } = capsule;
  const receipt: ChatMessage = {
    id: newMessageId(`cold_rcpt_${createId("", 4).slice(-4)}`),
    role: "system",
    content: `📦 **Archived Task**: "${goalSummary}" • ${archived.length} earlier messages moved to Cold Storage *(scroll up to view)*`,
    timestamp: archived.at(-1)?.timestamp ?? Date.now(),
    isColdReceipt: true,
    coldCapsuleId: missionId,
    coldArchivedCount: archived.length,
    coldGoalSummary: goalSummary,
    missionId,
    missionDomainScope: domainScope,
  };
  return evict(session, archived, [receipt, ...tail].slice(-warmWindow), capsule);
}

function evict(
  session: ChatSession,
  archived: ChatMessage[],
  messages: ChatMessage[],
  capsule: TaskCapsule | null,
): ColdEvictionResult {
  if (capsule) appendToColdArchive({ sessionId: session.id, messages: archived, capsules: [capsule] });
  const coldMessageCount = (session.coldMessageCount ?? 0) + archived.length;
  return { updatedSession: { ...session, messages, coldMessageCount }, evictedMessages: archived, capsule };
}

function unchanged(session: ChatSession): ColdEvictionResult {
  return { updatedSession: session, evictedMessages: [], capsule: null };
}
