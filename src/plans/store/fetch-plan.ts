import type { StoredPlan } from "#common/operations/plan-operations.ts";
import type { PlanArtifact, PlanKey } from "#common/plans/plan-record.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { planArchive } from "./archive/plan-archive.ts";
import { companyKeyOf } from "./plan-company.ts";
import { planKeyText } from "./plan-key.ts";

const fetched = observable<Readonly<Record<string, StoredPlan>>>({});

/** The whole plans that this window has used, by `planKeyText`: they follow every change, also of other windows. */
export const fetchedPlans: Observable<Readonly<Record<string, StoredPlan>>> = fetched;

/** The whole plan; null when there is none. Without a company it is one of the company on screen. */
export async function fetchPlanArtifact(planId: string, companyEntityId?: string): Promise<PlanArtifact | null> {
  const key = { planId, companyEntityId: companyKeyOf(companyEntityId) };
  try {
    return (await fetchStoredPlan(key))?.plan ?? null;
  } catch (error) {
    console.error("[DaraVor Plans] a plan could not be read", error);
    return null;
  }
}

/** The same at once, where this window has used the plan before. */
export function findFetchedPlan(planId: string, companyEntityId?: string): PlanArtifact | undefined {
  return findHeldPlan({ planId, companyEntityId: companyKeyOf(companyEntityId) })?.plan;
}

export async function fetchStoredPlan(key: PlanKey): Promise<StoredPlan | null> {
  return findHeldPlan(key) ?? fetchAnew(key);
}

export async function fetchAnew({ companyEntityId, planId }: PlanKey): Promise<StoredPlan | null> {
  const key = { companyEntityId, planId };
  const held = findHeldPlan(key);
  const { stored } = await planArchive.plansGet(key);
  // A plan that was deleted and brought back counts its changes from the beginning.
  if (!stored || findHeldPlan(key) === held) forgetPlan(key);
  if (stored) holdPlan(stored);
  return stored;
}

export function findHeldPlan(key: PlanKey): StoredPlan | undefined {
  return fetched.getState()[planKeyText(key)];
}

/** A late answer never takes the place of a newer plan. */
export function holdPlan(stored: StoredPlan): void {
  const id = planKeyText(stored.plan);
  fetched.update((plans) => {
    const { change = 0, written } = plans[id] ?? {};
    const isNews = change < stored.change || (change === stored.change && written !== stored.written);
    return isNews ? { ...plans, [id]: stored } : plans;
  });
}

export function forgetPlan(key: PlanKey): void {
  const id = planKeyText(key);
  fetched.update(({ [id]: _forgotten, ...others }) => others);
}
