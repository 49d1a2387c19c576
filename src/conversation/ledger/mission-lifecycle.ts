import { createId } from "#common/ids.ts";
import { ordersIn } from "#common/guards/owner/owners-speech.ts";
import { isStopWord } from "#common/prompts/stop-command.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { getPinnedPrompt } from "../session/session-prompts.ts";
import { archiveMission } from "./archive-mission.ts";
import { extractCancelledDomains, inferDomainScope, isInScope, mentionsDomainScope, withoutScopes } from "./domain-scope.ts";
import type { LedgerRecord, MissionLedger } from "./ledger-record.ts";
import { itemMentions, pendingHarvestSteps } from "./mission-checklist.ts";
import { changeMissionLedger, publishMissionChange, taskFilterStart } from "./mission-ledger.ts";
import {
  beginsTask, extractResumedDomain, isContinueWord, isFollowUpPrompt, namesNewTask, shortestTask,
} from "./prompt-intents.ts";

/** The owner stopped the work. The text is what they typed to do so. */
export function recordUserStop(sessionId: string | undefined, reason = "user_stop", text = ""): MissionLedger {
  const calledOff = extractCancelledDomains(text);
  const endsMission = calledOff.length > 0 || /cancel|abandon|topic_pivot/i.test(reason);
  const ledger = changeMissionLedger(sessionId, (current) => {
    const next = { ...current, cancelledDomains: union(current.cancelledDomains, calledOff) };
    return endsMission ? archiveMission(next, reason, "cancelled_by_user") : pauseMission(next);
  });
  return publishMissionChange(ledger);
}

/**
 * The owner wants these sites left alone. "We've left Jobber, who owes us money?" has first begun a task there: that one goes on elsewhere, and
 * an earlier one ends.
 */
export function callOffSites(sessionId: string, scopes: readonly string[]): void {
  publishMissionChange(changeMissionLedger(sessionId, (current) => {
    const ledger = { ...current, cancelledDomains: union(current.cancelledDomains, scopes) };
    if (!concernsMission(ledger, scopes)) return ledger;
    const goal = getPinnedPrompt(sessionId).trim();
    if (ledger.goalSummary !== goalOf(goal)) return endMission(ledger);
    return {
      ...ledger,
      missionDomainScope: inferDomainScope(withoutScopes(goal, scopes)),
      missionChecklist: ledger.missionChecklist?.filter((item) => !itemMentions(item, scopes)),
    };
  }));
}

/** The owner lets the agent go there again. */
export function liftCallOff(sessionId: string, scope = ""): void {
  if (!scope) return;
  changeMissionLedger(sessionId, (ledger) => ({ ...ledger, cancelledDomains: ledger.cancelledDomains.filter((other) => other !== scope) }));
}

function concernsMission(ledger: LedgerRecord, scopes: readonly string[]): boolean {
  const site = scopeOfMission(ledger);
  return scopes.some((scope) => isInScope(site, scope)) || (ledger.missionChecklist ?? []).some((item) => itemMentions(item, scopes));
}

function scopeOfMission({ missionDomainScope, goalSummary }: LedgerRecord): string {
  return missionDomainScope || inferDomainScope(goalSummary);
}

function endMission(ledger: LedgerRecord): LedgerRecord {
  const goalSummary = mentionsDomainScope(ledger.goalSummary, scopeOfMission(ledger)) ? "" : ledger.goalSummary;
  return { ...archiveMission(ledger, "explicit_domain_cancel", "cancelled_by_user"), goalSummary, missionDomainScope: "" };
}

/** A turn has ended without the data that its mission is to fetch. Later turns aren't sent to do it, but the owner may go on with it. */
export function layMissionAside(sessionId: string): void {
  if (pendingHarvestSteps(sessionId).length > 0) publishMissionChange(changeMissionLedger(sessionId, pauseMission));
}

export interface PromptForLedger {
  sessionId: string | undefined;
  userPrompt: string;
  currentUrl?: string;
  /**
   * False for prompts of other agents, workspace apps and the studio itself. They may bring a new
   * task, but only the owner calls sites off, lifts that, or resumes a mission.
   */
  isTypedByOwner?: boolean;
  /** The prompt answers the agent, and brings no goal of its own. */
  isAnswer?: boolean;
}

/** Brings the ledger in line with a prompt, before the first request for it is put together. */
export function updateMissionLedgerForPrompt({
  sessionId,
  userPrompt,
  currentUrl,
  isTypedByOwner = true,
  isAnswer = false,
}: PromptForLedger): MissionLedger {
  const prompt = userPrompt.trim();
  if (!prompt || prompt.startsWith("/compact")) return changeMissionLedger(sessionId, (ledger) => ledger);
  const ledger = changeMissionLedger(sessionId, (current) =>
    ledgerAfterPrompt(current, { prompt, currentUrl, ownersWords: isTypedByOwner ? prompt : "", isAnswer }),
  );
  return publishMissionChange(ledger);
}

function ledgerAfterPrompt(
  before: LedgerRecord,
  { prompt, currentUrl, ownersWords, isAnswer }: Pick<PromptForLedger, "currentUrl" | "isAnswer"> & { prompt: string; ownersWords: string },
): LedgerRecord {
  // A task that goes on after a crash keeps what it has done.
  if (!ownersWords && goalOf(prompt) === before.goalSummary) return before;
  const resumedScope = extractResumedDomain(ownersWords);
  const resumed = resumedScope && resumeMission(before, resumedScope, prompt);
  if (resumed) return resumed;

  const calledOff = extractCancelledDomains(ownersWords);
  const ledger = { ...before, cancelledDomains: union(before.cancelledDomains, calledOff) };
  // "I told you not to use Jobber" begins nothing there.
  const onlySpokenOf = ledger.cancelledDomains.filter((scope) => !ordersIn(prompt).some((order) => mentionsDomainScope(order, scope)));
  const inferScope = (openPage?: string) => {
    const found = inferDomainScope(withoutScopes(prompt, onlySpokenOf), openPage);
    return onlySpokenOf.includes(found) ? "" : found;
  };
  const namedScope = inferScope();
  const checklist = ledger.missionChecklist ?? [];

  if (isStopWord(ownersWords)) return pauseMission(ledger);
  const goesOn = isContinueWord(ownersWords) || (isAnswer && calledOff.length === 0);
  if (goesOn && ledger.missionStatus === "paused_by_user") return { ...ledger, missionStatus: "active" };
  if (goesOn && isAnswer) return ledger;

  const scope = scopeOfMission(ledger);
  const isFollowUp = isFollowUpPrompt(prompt);
  const isCalledOff = concernsMission(ledger, calledOff);
  // "Is Anna in QuickBooks?", while the task compares it with Jobber.
  const asksAboutMission = isFollowUp
    && (mentionsDomainScope(ledger.goalSummary, namedScope) || checklist.some((item) => itemMentions(item, [namedScope])));
  const isPivot = scope !== "" && namedScope !== "" && namedScope !== scope && !asksAboutMission;
  const isNewTask = namesNewTask(prompt) || (ledger.missionStatus === "paused_by_user" && beginsTask(prompt))
    || (!isFollowUp && prompt.length >= shortestTask && (!scope || ledger.missionStatus !== "active"));

  if (isCalledOff && !namedScope) return endMission(ledger);
  if (isCalledOff || isPivot || isNewTask) {
    const reason = isCalledOff ? "explicit_domain_cancel" : isPivot ? `domain_pivot_to_${namedScope}` : "new_user_task";
    return {
      ...archiveMission(ledger, reason),
      goalSummary: goalOf(prompt),
      hardConstraints: ledger.hardConstraints.filter((constraint) => !constraint.startsWith(taskFilterStart)),
      missionId: createId("msn", 4),
      missionDomainScope: namedScope || inferScope(currentUrl),
      missionStatus: "active",
    };
  }
  const onlyCallsOff = calledOff.length > 0 && !namedScope;
  if (isFollowUp || onlyCallsOff) return ledger;
  // "Now the invoices": the steps that are done were those of another task.
  const isOver = ledger.missionStatus === "completed";
  return {
    ...(isOver ? archiveMission(ledger, "new_user_task") : ledger),
    goalSummary: goalOf(prompt),
    missionId: (!isOver && ledger.missionId) || createId("msn", 4),
    missionDomainScope: namedScope || ledger.missionDomainScope,
    // "Unblock Saturday" doesn't take up again what was laid aside.
    missionStatus: ledger.missionStatus === "paused_by_user" ? ledger.missionStatus : "active",
  };
}

/** The mission on that site, in hand or archived, made the active one; null when there is none. */
function resumeMission(ledger: LedgerRecord, scope: string, prompt: string): LedgerRecord | null {
  const resumed = {
    cancelledDomains: ledger.cancelledDomains.filter((cancelled) => cancelled !== scope),
    goalSummary: goalOf(prompt),
    missionStatus: "active" as const,
  };
  const hasOpenChecklist = ledger.missionStatus !== "completed" && (ledger.missionChecklist ?? []).length > 0;
  if (hasOpenChecklist && ledger.missionDomainScope === scope) return { ...ledger, ...resumed };

  const mission = ledger.archivedMissions.findLast(({ domainScope }) => domainScope === scope);
  if (!mission) return null;
  const archivedMissions = ledger.archivedMissions.filter((other) => other !== mission);
  return {
    ...archiveMission({ ...ledger, archivedMissions }, `domain_pivot_to_${scope}`),
    ...resumed,
    missionId: mission.missionId || `msn_${Date.now()}_resumed`,
    missionDomainScope: scope,
    missionChecklist: mission.checklist,
  };
}

function pauseMission(ledger: LedgerRecord): LedgerRecord {
  const isActive = (ledger.missionStatus ?? "active") === "active";
  return isActive ? { ...ledger, missionStatus: "paused_by_user" } : ledger;
}

function goalOf(prompt: string): string {
  return firstCharacters(prompt, 320);
}

function union(known: readonly string[], added: readonly string[]): string[] {
  return [...new Set([...known, ...added])];
}
