import type { SavedPlan } from "#common/operations/plan-operations.ts";
import type { PlanArtifact, PlanKey } from "#common/plans/plan-record.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { openChatsNaming } from "#conversation/saving/open-chats.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { planArchive } from "./archive/plan-archive.ts";
import { planAfterSave, savedPlanOf } from "./archive/saved-plan.ts";
import { fetchAnew, fetchedPlans, fetchPlanArtifact, fetchStoredPlan, findHeldPlan, forgetPlan, holdPlan } from "./fetch-plan.ts";
import { passOnSteps } from "./missions/plan-missions.ts";
import { refreshPlanCards, takeOffPlanCards } from "./plan-display.ts";
import { planKeyText } from "./plan-key.ts";
import { isOpenPlan, listPlan, reloadPlans, setUnlockedForNewPlan, unlistPlan } from "./plan-store.ts";
import { compactPlanSummary } from "./plan-summary.ts";
import type { PlanChangeResult } from "./plan-types.ts";
import { withWrittenCopy } from "./written-copy.ts";

/** Gives the plan as it is to be, the same one when there is nothing to change, or why it can't be done. May be called twice. */
type PlanChange = (plan: PlanArtifact | null) => PlanArtifact | { reason: string };

/** Another window may be quicker now and then, but not this often in a row. */
const mostAttempts = 8;
const lastChanges = new Map<string, Promise<unknown>>();

/**
 * The one way to change a plan: as it stands on the disk at that moment, one change after the other. Ends when the
 * result is on the disk, and lists, chats, missions and other windows know of it.
 */
export function changePlan(key: PlanKey, change: PlanChange, sessionId?: string): Promise<PlanChangeResult> {
  return afterEarlierChanges(key, async () => {
    const changed = await saveChange(key, change);
    if ("reason" in changed) return { ok: false, reason: changed.reason };
    const { plan, before, saved } = changed;
    const summary = compactPlanSummary(plan, sessionId);
    if (saved) {
      listPlan(summary);
      // Whoever has opened it again wants more of it, and no new one.
      if (before && !isOpenPlan(before) && isOpenPlan(plan)) setUnlockedForNewPlan(plan, false);
      refreshPlanCards(summary);
      passOnSteps(before, plan, sessionId ?? plan.sessionId);
      sendBroadcast("daravor_plans", { type: "plan_upsert", from: windowId, summary, saved });
    }
    return { ok: true, summary, fullPlan: plan };
  });
}

/** The whole plan, with what was written into its copy in the project since; null when there is none. */
export async function fetchWithCopy({ companyEntityId, planId }: PlanKey): Promise<PlanArtifact | null> {
  const plan = await fetchPlanArtifact(planId, companyEntityId);
  const { stored } = plan ? await planArchive.plansGet({ companyEntityId, planId }).catch(() => ({ stored: null })) : { stored: null };
  if (!stored?.written) return plan;
  holdPlan(stored);
  const changed = await changePlan({ companyEntityId, planId }, (current) => current ?? { reason: "This plan isn't there any more." });
  return changed.ok ? changed.fullPlan : plan;
}

/** `restore` brings the plan back as it was. */
export type PlanDeletion = { ok: true; restore: () => Promise<PlanChangeResult> } | { ok: false; reason: string };

export function removePlan({ companyEntityId, planId }: PlanKey): Promise<PlanDeletion> {
  const key = { companyEntityId, planId };
  return afterEarlierChanges(key, async () => {
    const stored = await fetchAnew(key);
    const plan = stored && withWrittenCopy(stored);
    await planArchive.plansDelete(key);
    forgetPlan(key);
    unlistPlan(key);
    await openChatsNaming(`"planId":"${planId}"`);
    const putCardsBack = takeOffPlanCards(key);
    sendBroadcast("daravor_plans", { type: "plan_remove", from: windowId, ...key });
    const restore = async (): Promise<PlanChangeResult> => {
      if (!plan) return { ok: false, reason: "The plan could not be read before it was deleted." };
      const restored = await changePlan(key, (current) => current ?? plan);
      if (restored.ok) putCardsBack(restored.summary);
      return restored;
    };
    return { ok: true, restore };
  });
}

/** Takes over what other windows do to plans. Gives back what ends that. */
export function followOtherWindows(): () => void {
  return onBroadcast("daravor_plans", (message) => {
    if (message.from === windowId) return;
    if (message.type === "plan_remove") {
      forgetPlan(message);
      unlistPlan(message);
      return;
    }
    const { summary, saved } = message;
    listPlan(summary);
    const held = findHeldPlan(saved);
    if (held?.change === saved.basedOn) holdPlan({ plan: planAfterSave(saved, held.plan), change: saved.basedOn + 1 });
    else if (held) readAgain(saved);
  }, readPlansAgain);
}

/** With its folder, the host also moves a project's plans. Gives back what ends that. */
export function followMovedProjects(): () => void {
  const pathsNow = () => new Map(projectHub.getState().projects.map(({ id, path }) => [id, path]));
  let known = pathsNow();
  return projectHub.subscribe(() => {
    const now = pathsNow();
    const isMoved = [...now].some(([id, path]) => known.has(id) && known.get(id) !== path);
    known = now;
    if (isMoved) readPlansAgain();
  });
}

function readPlansAgain(): void {
  reloadPlans();
  for (const { plan } of Object.values(fetchedPlans.getState())) readAgain(plan);
}

function readAgain(key: PlanKey): void {
  fetchAnew(key).catch((error: unknown) => console.error("[DaraVor Plans] a plan could not be read again", error));
}

interface ChangedPlan {
  plan: PlanArtifact;
  before: PlanArtifact | null;
  /** Missing when there was nothing to change. */
  saved?: SavedPlan;
}

async function saveChange(key: PlanKey, change: PlanChange): Promise<ChangedPlan | { reason: string }> {
  for (let attempt = 1, stored = await fetchStoredPlan(key); ; attempt++, stored = await fetchAnew(key)) {
    const before = stored && withWrittenCopy(stored);
    const plan = change(before);
    if ("reason" in plan) return plan;
    if (plan === stored?.plan) return { plan, before };
    const saved = savedPlanOf(plan, stored);
    const answer = await planArchive.plansSave(saved);
    if (answer.ok) {
      holdPlan({ plan, change: answer.change });
      return { plan, before, saved };
    }
    if (!answer.isOutdated || attempt === mostAttempts) return { reason: answer.error };
  }
}

function afterEarlierChanges<Result>(key: PlanKey, work: () => Promise<Result>): Promise<Result | { ok: false; reason: string }> {
  const id = planKeyText(key);
  const earlier = lastChanges.get(id) ?? Promise.resolve();
  const result = earlier.then(work).catch((error: unknown) => {
    console.error("[DaraVor Plans] a change failed", error);
    return { ok: false as const, reason: `The plan could not be changed: ${reasonOf(error)}` };
  });
  lastChanges.set(id, result);
  void result.then(() => {
    if (lastChanges.get(id) === result) lastChanges.delete(id);
  });
  return result;
}
