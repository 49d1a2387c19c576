import type { StoredObject } from "#common/stored/stored-steps.ts";
import type { ArchivedMission, LedgerRecord } from "./ledger-record.ts";

const mostArchivedMissions = 12;

/** Lays the checklist aside, with the goal and scope it belongs to, so that the owner can resume it. */
export function archiveMission(
  ledger: LedgerRecord,
  reason: string,
  status: ArchivedMission["status"] = "archived",
): LedgerRecord {
  const checklist = ledger.missionChecklist ?? [];
  const now = Date.now();
  const mission: ArchivedMission = {
    missionId: ledger.missionId ?? `msn_${now}`,
    goalSummary: ledger.goalSummary || "Archived mission",
    domainScope: ledger.missionDomainScope,
    status,
    checklist,
    archivedAt: now,
    reason,
  };
  const archivedMissions = checklist.length > 0
    ? [...ledger.archivedMissions, mission].slice(-mostArchivedMissions)
    : ledger.archivedMissions;
  return { ...ledger, archivedMissions, missionChecklist: [], missionStatus: status };
}

/** Before missions had ids, nothing told which task a checklist belonged to. */
export function archiveLegacyChecklist(stored: StoredObject): StoredObject {
  const ledger = { goalSummary: "", missionDomainScope: "", archivedMissions: [], ...stored } as unknown as LedgerRecord;
  const isOpen = ledger.missionChecklist?.some((item) => item.status !== "verified");
  if (ledger.missionId || !isOpen) return stored;
  const missionId = `msn_legacy_${ledger.updatedAt}`;
  const goalSummary = ledger.goalSummary || "Legacy mission";
  const archived = archiveMission({ ...ledger, missionId, goalSummary }, "legacy_unscoped_checklist_migration");
  return { ...archived, goalSummary: ledger.goalSummary };
}
