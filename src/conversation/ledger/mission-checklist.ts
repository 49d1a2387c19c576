import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { createId } from "#common/ids.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { mentionsDomainScope } from "./domain-scope.ts";
import type { LedgerRecord, MissionChecklistItem, MissionLedger } from "./ledger-record.ts";
import { changeMissionLedger, getMissionLedger, publishMissionChange } from "./mission-ledger.ts";

/** A step as the plan store hands it over. */
interface PlanStep {
  id?: string;
  step?: string;
  verification?: string;
  status?: string;
}

/**
 * Takes over the steps of a plan. Without steps, moves those that the id or a piece of the label
 * names to the status.
 */
export function syncMissionChecklist(
  sessionId: string | undefined,
  steps: readonly PlanStep[] = [],
  stepIdOrLabel = "",
  status = "",
): MissionSummary {
  const ledger = changeMissionLedger(sessionId, (current) =>
    steps.length > 0 ? withNewSteps(current, steps.map(itemOfPlanStep)) : withMovedSteps(current, stepIdOrLabel, status),
  );
  return summarizeMissionLedger(publishMissionChange(ledger));
}

/** Makes seeded steps the mission's checklist; none leave it as it is. */
export function setMissionChecklist(sessionId: string | undefined, items: readonly MissionChecklistItem[]): void {
  if (items.length === 0) return;
  publishMissionChange(changeMissionLedger(sessionId, (current) => withNewSteps(current, items)));
}

/** While data is still to be harvested, only the other steps are done; `force` completes the mission all the same. */
export function completeMission(sessionId: string | undefined, summary = "", force = false): void {
  const ledger = changeMissionLedger(sessionId, (current) => {
    const mustGoOn = !force && openHarvest(current).length > 0;
    const missionChecklist = current.missionChecklist?.map((item) =>
      // What was reported done by itself stays without the summary's detail.
      (mustGoOn && item.category === "data_harvest") || (item.category === "general" && isVerified(item))
        ? item
        : verified(item, { verifiedDetail: item.verifiedDetail || firstCharacters(summary, 180) || undefined }),
    );
    if (mustGoOn) return { ...current, missionChecklist };
    const milestone = summary ? [firstCharacters(summary, 200)] : [];
    const completedMilestones = [...current.completedMilestones, ...milestone].slice(-15);
    return { ...current, missionChecklist, missionStatus: "completed", completedMilestones };
  });
  publishMissionChange(ledger);
}

interface HarvestProof {
  /** Proves every step that harvests data or acts in the browser. */
  markAllDataHarvest?: boolean;
  category?: MissionChecklistItem["category"];
  entitySubstring?: string;
  detail: string;
  count?: number;
}

/** An export has proved steps done. */
export function markHarvestVerified(sessionId: string | undefined, proof: HarvestProof): void {
  if (!getMissionLedger(sessionId).missionChecklist) return;
  const entity = proof.entitySubstring?.trim().toLowerCase();
  const isProved = (item: MissionChecklistItem) =>
    (proof.markAllDataHarvest
      ? item.category === "data_harvest" || item.category === "browser_action"
      : item.category === proof.category) || Boolean(entity && textOf(item).toLowerCase().includes(entity));
  const evidence = {
    verifiedDetail: firstCharacters(proof.detail, 220),
    verifiedCount: Number.isFinite(proof.count) ? proof.count : undefined,
  };
  const ledger = changeMissionLedger(sessionId, (current) => ({
    ...completedWhenVerified({
      ...current,
      missionChecklist: current.missionChecklist?.map((item) => (isProved(item) ? verified(item, evidence) : item)),
    }),
    lastVerifiedExportSummary: firstCharacters(proof.detail, 280),
  }));
  publishMissionChange(ledger);
}

/** What is still to be harvested before the mission may end; nothing when another mission is meant. */
export function pendingHarvestSteps(sessionId: string | undefined, missionId?: string): MissionChecklistItem[] {
  const ledger = getMissionLedger(sessionId);
  const isOtherMission = missionId && ledger.missionId && missionId !== ledger.missionId;
  return isOtherMission ? [] : pendingHarvestOf(ledger);
}

interface MissionSummary {
  missionId: string;
  status: NonNullable<MissionLedger["missionStatus"]>;
  verifiedSteps: number;
  steps: number;
}

function summarizeMissionLedger(ledger: MissionLedger): MissionSummary {
  const checklist = ledger.missionChecklist ?? [];
  return {
    missionId: missionIdOf(ledger),
    status: ledger.missionStatus ?? "active",
    verifiedSteps: checklist.filter(isVerified).length,
    steps: checklist.length,
  };
}

/** What a message calls the mission, also before it has an id. */
export function missionIdOf(ledger: LedgerRecord): string {
  return ledger.missionId ?? ledger.sessionId;
}

export function itemMentions(item: MissionChecklistItem, scopes: readonly string[]): boolean {
  const text = textOf(item);
  return scopes.some((scope) => mentionsDomainScope(text, scope));
}

function pendingHarvestOf(ledger: LedgerRecord): MissionChecklistItem[] {
  if (ledger.missionStatus !== "active") return [];
  return openHarvest(ledger);
}

function openHarvest({ missionChecklist = [], cancelledDomains }: LedgerRecord): MissionChecklistItem[] {
  return missionChecklist.filter(
    (item) => item.category === "data_harvest" && !isVerified(item) && !itemMentions(item, cancelledDomains),
  );
}

/** A new list of steps never drops data that is still to be harvested. */
function withNewSteps(ledger: LedgerRecord, items: readonly MissionChecklistItem[]): LedgerRecord {
  // What he now wants done at a site that he had called off counts as soon as he lets the agent go there.
  const offLimits = ledger.cancelledDomains.filter((scope) => scope !== ledger.missionDomainScope);
  const wanted = items.filter((item) => !itemMentions(item, offLimits));
  const kept = openHarvest(ledger).filter((item) => wanted.every(({ id }) => id !== item.id));
  const missionChecklist = [...kept, ...wanted];
  return {
    ...ledger,
    missionId: ledger.missionId ?? createId("msn", 4),
    missionChecklist,
    missionStatus: missionChecklist.every(isVerified) ? "completed" : "active",
  };
}

/** What a mission calls a step of a plan. Every script of the page can read the ledger, so it holds no secrets. */
export function missionLabelOf(step: string): string {
  return firstCharacters(scrubSensitiveText(step).scrubbedText, 220);
}

function itemOfPlanStep({ id, step, verification, status }: PlanStep, index: number): MissionChecklistItem {
  return {
    id: id || `step_${index + 1}`,
    label: missionLabelOf(step || `Step ${index + 1}`),
    category: "general",
    completenessRule: scrubSensitiveText(verification).scrubbedText || "verified_complete",
    status: itemStatusOf(status),
    updatedAt: Date.now(),
  };
}

function withMovedSteps(ledger: LedgerRecord, stepIdOrLabel: string, status: string): LedgerRecord {
  const next = itemStatusOf(status);
  const label = missionLabelOf(stepIdOrLabel).toLowerCase();
  const isMeant = (item: MissionChecklistItem) =>
    stepIdOrLabel !== ""
    && (item.id === stepIdOrLabel || item.label.toLowerCase().includes(label))
    // Only an export proves a harvest.
    && !(item.category === "data_harvest" && next === "verified");
  return completedWhenVerified({
    ...ledger,
    missionId: ledger.missionId ?? createId("msn", 4),
    missionChecklist: ledger.missionChecklist?.map((item) =>
      isMeant(item) ? { ...item, status: next, updatedAt: Date.now() } : item,
    ),
  });
}

function completedWhenVerified(ledger: LedgerRecord): LedgerRecord {
  const checklist = ledger.missionChecklist ?? [];
  return checklist.length > 0 && checklist.every(isVerified) ? { ...ledger, missionStatus: "completed" } : ledger;
}

function verified(item: MissionChecklistItem, evidence: Partial<MissionChecklistItem>): MissionChecklistItem {
  return { ...item, ...evidence, status: "verified", updatedAt: Date.now() };
}

function isVerified(item: MissionChecklistItem): boolean {
  return item.status === "verified";
}

function itemStatusOf(status = ""): MissionChecklistItem["status"] {
  if (status === "done") return "verified";
  return status === "in_progress" ? "in_progress" : "pending";
}

function textOf(item: MissionChecklistItem): string {
  return `${item.label} ${item.targetDomainOrEntity ?? ""}`;
}
