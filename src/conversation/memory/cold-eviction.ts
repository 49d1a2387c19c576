import { createId } from "#common/ids.ts";
import type { TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { runStepWithTimeout } from "#common/run-with-timeout.ts";
import { inferDomainScope } from "../ledger/domain-scope.ts";
import type { MissionLedger } from "../ledger/ledger-record.ts";
import { getMissionLedger } from "../ledger/mission-ledger.ts";
import { chatStore, withMessages } from "../session/chat-store.ts";
import type { ChatMessage, ChatSession } from "../session/chat-types.ts";
import { newMessageId } from "../session/message-id.ts";
import { getColdArchive } from "./cold-archive.ts";
import { warmTail, warmWindow } from "./memory-limits.ts";
import { buildTaskCapsule } from "./task-capsule.ts";

/** For this long after a failure, chats keep their messages without another attempt. */
const pauseMs = 60_000;
let pausedUntil = 0;
const beingCut = new Set<string>();

/** Moves what is older than the warm window to the archive. */
export async function evictOverflowMessages(session: ChatSession, window = warmWindow): Promise<void> {
  const older = finishedBefore(session.messages, window);
  const archived = older.filter(isNoReceipt);
  if (archived.length === 0) return;
  const ledger = withoutMission(getMissionLedger(session.id));
  await cutChat(session.id, { older, archived, capsule: buildTaskCapsule({ sessionId: session.id, messages: archived, ledger }) });
}

/** All but so many of the newest. What stands behind a reply that is still being written, such as a review, waits with it. */
function finishedBefore(messages: readonly ChatMessage[], newest: number): ChatMessage[] {
  const older = messages.slice(0, -newest);
  const open = older.findIndex(({ isStreaming }) => isStreaming);
  return open < 0 ? older : older.slice(0, open);
}

/** The owner goes through the findings of a review one by one, and says yes to a plan when he has read it: in the archive, his clicks would change nothing. */
function mayBeDecided({ planReviewCouncil, xrayScopeProposal, planArtifacts = [] }: ChatMessage): boolean {
  return planReviewCouncil !== undefined || (xrayScopeProposal && !xrayScopeProposal.approvedAt) || planArtifacts.some(({ requiresApproval }) => requiresApproval);
}

/** The mission of today says nothing of messages that old. */
function withoutMission(ledger: MissionLedger): MissionLedger {
  return { ...ledger, goalSummary: "", missionDomainScope: "", missionChecklist: [], lastVerifiedExportSummary: "", auditedFiles: {} };
}

/** After a finished task: keeps its end, and leaves a note in place of the rest. */
export async function evictToColdStorage({
  session,
  warmTailCount = warmTail,
  ledger,
  finalSummaryText,
}: {
  session: ChatSession;
  warmTailCount?: number;
  ledger?: MissionLedger;
  finalSummaryText?: string;
}): Promise<void> {
  const tailCount = Math.min(Math.max(warmTailCount, 4), 12);
  const openCard = session.messages.slice(-warmWindow).toReversed().findLastIndex(mayBeDecided);
  const older = finishedBefore(session.messages, Math.max(tailCount, openCard + 1));
  const archived = older.filter(isNoReceipt);
  if (older.length <= 2 || archived.length === 0) return evictOverflowMessages(session);
  const messages = [...archived, ...session.messages.slice(-2)];
  const capsule = buildTaskCapsule({ sessionId: session.id, messages, ledger, finalSummaryText });
  await cutChat(session.id, { older, archived, capsule, receipt: buildReceipt(archived, capsule) });
}

interface Cut {
  /** What goes from the chat; old receipts are archived nowhere. */
  older: ChatMessage[];
  archived: ChatMessage[];
  capsule: TaskCapsule;
  receipt?: ChatMessage;
}

/** Messages leave the chat only when they are in the archive. */
async function cutChat(sessionId: string, { older, archived, capsule, receipt }: Cut): Promise<void> {
  if (Date.now() < pausedUntil || beingCut.has(sessionId)) return;
  beingCut.add(sessionId);
  const messages = archived.map((message) => ({
    ...message,
    missionDomainScope: message.missionDomainScope ?? inferDomainScope(message.content),
  }));
  const result = await runStepWithTimeout(() => getColdArchive().append({ sessionId, messages, capsules: [capsule] }), {});
  beingCut.delete(sessionId);
  if (!result.ok) {
    pausedUntil = Date.now() + pauseMs;
    console.error("[DaraVor Chat] messages could not be archived and stay in their chat.", result.error ?? "No answer.");
    return;
  }
  const gone = new Set(older.map(({ id }) => id));
  chatStore.updateSession(sessionId, (session) => ({
    ...withMessages(session, (all) => [...(receipt ? [receipt] : []), ...all.filter(({ id }) => !gone.has(id))]),
    coldMessageCount: (session.coldMessageCount ?? 0) + archived.length,
  }));
}

function buildReceipt(archived: readonly ChatMessage[], { missionId, goalSummary, domainScope }: TaskCapsule): ChatMessage {
  return {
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
}

function isNoReceipt({ isColdReceipt }: ChatMessage): boolean {
  return !isColdReceipt;
}
