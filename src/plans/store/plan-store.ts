import { z } from "zod";
import type { PlanKey, PlanSummary } from "#common/plans/plan-record.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { handOverCopies, planArchive } from "./archive/plan-archive.ts";
import { fetchPlanArtifact } from "./fetch-plan.ts";
import { findPlanIdAtWork } from "./missions/plan-at-work.ts";
import { companyKeyOf, companyOnScreen } from "./plan-company.ts";
import { isSamePlan } from "./plan-key.ts";
import type { PlansWorkspaceSnapshot } from "./plan-types.ts";

/** One for the window, whatever its company. */
type PlanChoice = Pick<PlansWorkspaceSnapshot, "activePlanId" | "shownPlanId" | "wantedView">;

interface PlanList extends PlanChoice {
  /** By company and plan: models think up ids, and may take the same one in each company. */
  selectedVersions: Readonly<Record<string, PlansWorkspaceSnapshot["selectedVersionByPlanId"]>>;
  /** Of all companies, the one changed last first. */
  summaries: readonly PlanSummary[];
  /** Those with news that the owner hasn't looked at, also of all companies. */
  unseen: readonly PlanKey[];
}

const noChoice: PlanChoice = { activePlanId: null, shownPlanId: null, wantedView: null };
let list: PlanList = { ...noChoice, selectedVersions: {}, summaries: [], unseen: [] };
const unlockedCompanies = storedRecord<readonly string[]>({ key: "daravor_plans_unlocked_v1", schema: entriesOf(z.string()), initial: [] });
const loading = new Map<string, Promise<void>>();
/** The companies whose plans could not be fetched the last time. */
const unread = new Set<string>();
const onScreen = observable<PlansWorkspaceSnapshot>({
  ...noChoice, selectedVersionByPlanId: {}, plans: [], areIncomplete: false, activeCompanyEntityId: companyOnScreen.getState(), isUnlockedForNewPlan: false, unreadCount: 0,
});

/** The plans of the company on screen. */
export const plansState: Observable<PlansWorkspaceSnapshot> = onScreen;

export function getPlansWorkspaceSnapshot(companyEntityId?: string): PlansWorkspaceSnapshot {
  const company = companyKeyOf(companyEntityId);
  const plans = plansOf(company);
  const find = (planId: string | null) => plans.find((plan) => plan.planId === planId)?.planId;
  const isUnlocked = isCompanyUnlockedForNewPlan(company);
  const activePlanId = isUnlocked ? null : (find(list.activePlanId) ?? (plans.find(isOpenPlan) ?? plans[0])?.planId ?? null);
  return {
    plans,
    areIncomplete: unread.has(company),
    activePlanId,
    shownPlanId: find(list.shownPlanId) ?? activePlanId ?? plans[0]?.planId ?? null,
    wantedView: list.wantedView,
    selectedVersionByPlanId: list.selectedVersions[company] ?? {},
    unreadCount: plans.filter((plan) => list.unseen.some((key) => isSamePlan(plan, key))).length,
    activeCompanyEntityId: company,
    isUnlockedForNewPlan: isUnlocked,
  };
}

export function plansOf(companyEntityId: string): PlanSummary[] {
  return list.summaries.filter((plan) => plan.companyEntityId === companyEntityId);
}

/** By its id, of whichever company; this one's comes first. */
export function findPlan(planId: string, companyEntityId: string): PlanSummary | undefined {
  return [...plansOf(companyEntityId), ...list.summaries].find((plan) => plan.planId === planId);
}

/** The open plan that a chat's work belongs to. */
export function findOpenPlan(companyEntityId: string, sessionId = ""): PlanSummary | undefined {
  const atWork = findPlanAtWork(companyEntityId, sessionId);
  // One that is done doesn't lead the task to the next.
  if (atWork) return isOpenPlan(atWork) ? atWork : undefined;
  return nearestOf(plansOf(companyEntityId).filter(isOpenPlan), sessionId);
}

/** The plan that is meant in a chat by who names none. It may be done. */
export function findPlanMeant(companyEntityId: string, sessionId = ""): PlanSummary | undefined {
  return findPlanAtWork(companyEntityId, sessionId) ?? nearestOf(plansOf(companyEntityId), sessionId);
}

function findPlanAtWork(companyEntityId: string, sessionId: string): PlanSummary | undefined {
  const planIdAtWork = findPlanIdAtWork(sessionId);
  return plansOf(companyEntityId).find(({ planId }) => planId === planIdAtWork);
}

/** The one that the owner has before him. A chat that he has left keeps its own. */
export function nearestOf(plans: readonly PlanSummary[], sessionId = ""): PlanSummary | undefined {
  const { activeSessionId } = chatStore.getState();
  const chosen = plans.find(({ planId }) => planId === list.activePlanId);
  const chat = findSession(sessionId);
  const [own] = plansMadeIn(sessionId, plans, chat && projectOfChat(chat, projectHub.getState().projects));
  const isLeft = activeSessionId !== "" && activeSessionId !== sessionId && chosen?.sessionId !== sessionId;
  return (isLeft ? (own ?? chosen) : (chosen ?? own)) ?? plans.find(isOpenPlan) ?? plans[0];
}

/** Those of a chat, or else of its project: a company may have several. */
export function plansMadeIn(sessionId: string, plans: readonly PlanSummary[], project: { path: string } | null | undefined): PlanSummary[] {
  const own = plans.filter((plan) => plan.sessionId === sessionId);
  return own.length > 0 || !project?.path ? own : plans.filter(({ projectPath }) => projectPath === project.path);
}

/** Those of a project's folder, and of the chat where they may have been carried out. */
export function plansAbout(folder: string, sessionId: string): PlanSummary[] {
  return list.summaries.filter((plan) => plan.projectPath === folder || plan.sessionId === sessionId);
}

/** Of whichever company. */
export function plansOfChat(sessionId: string): PlanSummary[] {
  return list.summaries.filter((plan) => plan.sessionId === sessionId);
}

/** Of the plan that the chat carries out; undefined while the owner hasn't approved any. */
export function progressOfChatsPlan(sessionId: string, isMeant: (plan: PlanSummary) => boolean): { completedCount: number; totalActionableCount: number } | undefined {
  const plan = plansOfChat(sessionId).find((some) => isOpenPlan(some) && !some.requiresApproval && some.status !== "draft" && isMeant(some));
  return plan && { completedCount: plan.completedSteps, totalActionableCount: plan.totalSteps };
}

/** The one on which nothing is done before the owner has said yes; of several, the one changed last. */
export function findWaitingPlan({ plans }: Pick<PlansWorkspaceSnapshot, "plans"> = getPlansWorkspaceSnapshot()): PlanSummary | undefined {
  return plans.find((plan) => plan.requiresApproval && isOpenPlan(plan));
}

export function isOpenPlan({ status }: Pick<PlanSummary, "status">): boolean {
  return status !== "completed" && status !== "superseded";
}

/** Fetches the list of a company's plans; one that is there already only with `forceReload`. */
export function loadPlansForCompany(companyEntityId?: string, { forceReload = false } = {}): Promise<void> {
  const company = companyKeyOf(companyEntityId);
  const known = forceReload ? undefined : loading.get(company);
  const loaded = known ?? fetchPlans(company);
  loading.set(company, loaded);
  return loaded;
}

/** For when other browsers may have changed them unheard. */
export function reloadPlans(): void {
  for (const company of loading.keys()) void loadPlansForCompany(company, { forceReload: true });
}

/** Shows the plans of another company. */
export async function setPlansCompany(companyEntityId: string): Promise<void> {
  const company = companyKeyOf(companyEntityId);
  if (company !== companyOnScreen.getState()) {
    companyOnScreen.update(company);
    changeList({ activePlanId: null, shownPlanId: null });
  }
  await loadPlansForCompany(company);
  if (company !== companyOnScreen.getState()) return;
  const { activePlanId } = getPlansWorkspaceSnapshot();
  changeList({ activePlanId });
  // What the model is told of a plan is taken from what was fetched.
  if (activePlanId) await fetchPlanArtifact(activePlanId, company);
}

/** Shows a plan, and makes it the one that the agent works on. */
export function selectPlan(planId: string, version?: number, companyEntityId?: string): void {
  // A chat of another company may be on screen while the studio still works for this one.
  const company = companyKeyOf(companyEntityId ?? findPlan(planId, companyOnScreen.getState())?.companyEntityId);
  companyOnScreen.update(company);
  void loadPlansForCompany(company);
  changeList({
    activePlanId: planId,
    shownPlanId: planId,
    ...(version !== undefined && withSelectedVersion({ companyEntityId: company, planId }, version)),
  });
}

/** The agent goes on with this plan, also where it was to begin a new one. */
export function workOnPlan(key: PlanKey): void {
  selectPlan(key.planId, undefined, key.companyEntityId);
  setUnlockedForNewPlan(key, false);
}

/** For a screen that may open only now. */
export function askForPlanView(planId: string, view: "diff" | "editor"): void {
  changeList({ wantedView: { planId, view } });
}

export function takePlanView(): void {
  changeList({ wantedView: null });
}

export function markPlansSeen(): void {
  changeList({ unseen: list.unseen.filter(({ companyEntityId }) => companyEntityId !== companyOnScreen.getState()) });
}

/** It counts as unread while its company is on screen. */
export function noteUnseenPlan({ companyEntityId, planId }: PlanKey): void {
  changeList({ unseen: [...list.unseen, { companyEntityId, planId }] });
}

/** The next plan that the agent saves for the company begins a new one. */
export function isCompanyUnlockedForNewPlan(companyEntityId?: string): boolean {
  return unlockedCompanies.getState().includes(companyKeyOf(companyEntityId));
}

export function setUnlockedForNewPlan({ companyEntityId, planId }: PlanKey, isUnlocked: boolean): void {
  if (isCompanyUnlockedForNewPlan(companyEntityId) !== isUnlocked) {
    unlockedCompanies.update((all) => [...all.filter((other) => other !== companyEntityId), ...(isUnlocked ? [companyEntityId] : [])]);
  }
  changeList(isUnlocked && list.activePlanId === planId ? { activePlanId: null } : {});
}

export function listPlan(summary: PlanSummary): void {
  const { companyEntityId, planId, version } = summary;
  const before = list.summaries.find((plan) => isSamePlan(plan, summary));
  const summaries = [summary, ...list.summaries.filter((plan) => plan !== before)];
  // Whoever looks at the newest version goes on doing so.
  const wasNewest = before && list.selectedVersions[companyEntityId]?.[planId] === before.version;
  changeList({
    summaries: summaries.toSorted((one, other) => other.updatedAt - one.updatedAt),
    ...(wasNewest && withSelectedVersion(summary, version)),
  });
}

export function unlistPlan(key: PlanKey): void {
  const summaries = list.summaries.filter((plan) => !isSamePlan(plan, key));
  const next = summaries.find(({ companyEntityId }) => companyEntityId === key.companyEntityId)?.planId ?? null;
  changeList({
    summaries,
    ...withSelectedVersion(key, undefined),
    ...(list.activePlanId === key.planId && { activePlanId: next }),
    ...(list.shownPlanId === key.planId && { shownPlanId: next }),
  });
}

function withSelectedVersion({ companyEntityId, planId }: PlanKey, version: number | undefined): Pick<PlanList, "selectedVersions"> {
  const { [planId]: _before, ...others } = list.selectedVersions[companyEntityId] ?? {};
  return { selectedVersions: { ...list.selectedVersions, [companyEntityId]: { ...others, ...(version !== undefined && { [planId]: version }) } } };
}

/** Gives back what ends it. */
export function followUnlockedCompanies(): () => void {
  const follow = () => {
    const active = list.summaries.find(({ planId }) => planId === list.activePlanId);
    // Another window may have completed it.
    const isOver = active && !isOpenPlan(active) && isCompanyUnlockedForNewPlan(active.companyEntityId);
    changeList(isOver ? { activePlanId: null } : {});
  };
  follow();
  return unlockedCompanies.subscribe(follow);
}

async function fetchPlans(company: string): Promise<void> {
  try {
    await handOverCopies(company);
    const { plans } = await planArchive.plansList({ companyEntityId: company });
    unread.delete(company);
    changeList({ summaries: [...plans, ...list.summaries.filter(({ companyEntityId }) => companyEntityId !== company)] });
  } catch (error) {
    console.error("[DaraVor Plans] the plans could not be fetched; the next use tries again.", error);
    loading.delete(company);
    unread.add(company);
    changeList({});
  }
}

function changeList(change: Partial<PlanList>): void {
  list = { ...list, ...change };
  onScreen.update(getPlansWorkspaceSnapshot());
}
