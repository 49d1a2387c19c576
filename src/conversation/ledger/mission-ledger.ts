import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { getExecutionMode } from "../limits/execution-mode.ts";
import { getActiveScopeLock } from "../limits/url-scope-lock.ts";
import { goneChats } from "../session/chat-fact.ts";
import { chatStore, findSession } from "../session/chat-store.ts";
import { ledgerRecordSchema, type LedgerRecord, type MissionLedger } from "./ledger-record.ts";

/** What a mission's steps look like to the plan they came from. */
interface MissionChange {
  sessionId: string;
  steps: { id: string; step: string; status: "pending" | "in_progress" | "done" }[];
}

const ledgers = storedList({
  key: "daravor_mission_ledgers_v1",
  schema: ledgerRecordSchema,
  idOf: (ledger) => ledger.sessionId,
});
const lastChange = observable<MissionChange>({ sessionId: "", steps: [] });
goneChats.subscribe((chatIds) => chatIds.forEach(forgetMissionLedger));

/** The chat's ledger, made with the first use. Without a chat it is that of "default_session". */
export function getMissionLedger(sessionId?: string): MissionLedger {
  const id = sessionId || "default_session";
  const record = findLedger(ledgers.getState(), id);
  if (!record) return changeMissionLedger(id, (ledger) => ledger);
  const scopeLock = getActiveScopeLock(id);
  return { ...record, mode: getExecutionMode(), scopeLockLabel: scopeLock?.enabled ? scopeLock.label : null };
}

/** The services and sites that the owner wants left alone, as `isInScope` compares them. */
export function sitesLeftAlone(sessionId: string): readonly string[] {
  return findLedger(ledgers.getState(), sessionId)?.cancelledDomains ?? [];
}

/**
 * The one way to change a ledger: the change gets it as any window last stored it, and may be
 * called twice. Changes of the mission's status or checklist go on to `publishMissionChange`.
 */
export function changeMissionLedger(
  sessionId: string | undefined,
  change: (ledger: LedgerRecord) => LedgerRecord,
): MissionLedger {
  const id = sessionId || "default_session";
  ledgers.update((all) => {
    const current = findLedger(all, id) ?? emptyLedger(id);
    const changed = change(current);
    // One that was only asked for is no newer than what stands with its chat.
    const updatedAt = changed === current ? current.updatedAt : Math.max(Date.now(), current.updatedAt + 1);
    return [...all.filter(({ sessionId: other }) => other !== id), { ...changed, updatedAt }];
  });
  return getMissionLedger(id);
}

/** One that wasn't used for long stands with its chat. */
function findLedger(all: readonly LedgerRecord[], id: string): LedgerRecord | undefined {
  const atHand = all.find(({ sessionId }) => sessionId === id);
  const withChat = findSession(id)?.missionLedger;
  const isNewer = withChat && withChat.updatedAt > (atHand?.updatedAt ?? -1);
  return (isNewer && ledgerRecordSchema.safeParse(withChat).data) || atHand;
}

/** The owner may go on with the chat in another browser, which doesn't have the ledgers of this one. */
export function keepLedgerWithChat(sessionId: string): void {
  const ledger = ledgers.getState().find((record) => record.sessionId === sessionId);
  const known = findSession(sessionId)?.missionLedger?.updatedAt ?? 0;
  if (!ledger || ledger.updatedAt <= known || !getShellBridge()?.chatArchiveListSessions) return;
  chatStore.updateSession(sessionId, (chat) => ({ ...chat, missionLedger: ledger }));
}

export function forgetMissionLedger(sessionId: string): void {
  ledgers.update((all) => all.filter((ledger) => ledger.sessionId !== sessionId));
}

/** All but so many that were changed last. */
export function ledgersBeyond(count: number): readonly LedgerRecord[] {
  const all = ledgers.getState();
  return all.length > count ? all.toSorted((one, other) => other.updatedAt - one.updatedAt).slice(count) : [];
}

export function publishMissionChange(ledger: MissionLedger): MissionLedger {
  const steps = (ledger.missionChecklist ?? []).map(({ id, label, status }) => ({
    id,
    step: label,
    status: status === "verified" ? ("done" as const) : status,
  }));
  lastChange.update({ sessionId: ledger.sessionId, steps });
  return ledger;
}

/** Calls the listener when a mission's status or checklist changes in this window; gives back what ends that. */
export function onMissionLedgerChange(listener: (change: MissionChange) => void): () => void {
  return lastChange.subscribe(listener);
}

/** How the constraints begin that end with the task they were meant for. */
export const taskFilterStart = "Task filter: ";

export function addSessionConstraint(sessionId: string, constraint: string): void {
  changeMissionLedger(sessionId, (ledger) => ({
    ...ledger,
    hardConstraints: [...ledger.hardConstraints.filter((known) => known !== constraint), constraint],
  }));
}

/** Takes away those that begin so. */
export function liftSessionConstraints(sessionId: string, start: string): void {
  if (!getMissionLedger(sessionId).hardConstraints.some((known) => known.startsWith(start))) return;
  changeMissionLedger(sessionId, (ledger) => ({
    ...ledger,
    hardConstraints: ledger.hardConstraints.filter((known) => !known.startsWith(start)),
  }));
}

export function recordAuditedFile(sessionId: string, filePath: string, note?: string): void {
  changeMissionLedger(sessionId, (ledger) => ({
    ...ledger,
    auditedFiles: { ...ledger.auditedFiles, [filePath]: { filePath, auditedAt: Date.now(), note } },
  }));
}

function emptyLedger(sessionId: string): LedgerRecord {
  return {
    sessionId,
    goalSummary: "",
    hardConstraints: [],
    watchedVideos: {},
    auditedFiles: {},
    completedMilestones: [],
    compactCount: 0,
    updatedAt: 0,
    missionDomainScope: "",
    archivedMissions: [],
    cancelledDomains: [],
    surgicalApiCallCount: 0,
    surgicalApiSpendUsd: 0,
    surgicalApiHistory: [],
  };
}
