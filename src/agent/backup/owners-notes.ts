import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { planArchive } from "#plans/store/archive/plan-archive.ts";
import { savedPlanOf } from "#plans/store/archive/saved-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { reloadPlans } from "#plans/store/plan-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { bringBackMemories, findSameMemory, memoriesOfAll } from "../browser/core/agent-memories.ts";
import type { AgentMemory } from "../browser/core/autonomy-contract.ts";

/** What the owner has had remembered, and his plans, of all companies. */
export interface OwnersNotes {
  memories: readonly AgentMemory[];
  plans: readonly PlanArtifact[];
}

export async function readOwnersNotes(): Promise<OwnersNotes> {
  const companies = new Set([null, ...projectHub.getState().projects].map(companyOfProject));
  const lists = await Promise.all([...companies].map((companyEntityId) => planArchive.plansList({ companyEntityId })));
  // A file that lacks some of them would pass for a whole one.
  if (lists.some(({ ok }) => !ok)) throw new Error("The plans can't be read at the moment.");
  const plans = await Promise.all(lists.flatMap((list) => list.plans).map(async (plan) => (await planArchive.plansGet(plan)).stored?.plan ?? []));
  return { memories: memoriesOfAll(), plans: plans.flat() };
}

/** What of them is missing here, and what stands here in other words. */
export async function compareNotes({ memories, plans }: OwnersNotes): Promise<{ missing: OwnersNotes; other: OwnersNotes }> {
  const plansHere = await Promise.all(plans.map(async (plan) => (await planArchive.plansGet(plan)).stored?.plan));
  const textOf = (plan: PlanArtifact | undefined) => `${plan?.title}\n${plan?.revisions.at(-1)?.markdown}`;
  return {
    missing: { memories: memories.filter((memory) => !findSameMemory(memory)), plans: plans.filter((_, index) => !plansHere[index]) },
    other: {
      memories: memories.filter((memory) => (findSameMemory(memory)?.content ?? memory.content) !== memory.content),
      plans: plans.filter((plan, index) => plansHere[index] && textOf(plansHere[index]) !== textOf(plan)),
    },
  };
}

export async function bringBackNotes({ memories, plans }: OwnersNotes): Promise<void> {
  bringBackMemories(memories);
  for (const plan of plans) {
    const saved = await planArchive.plansSave(savedPlanOf(plan, (await planArchive.plansGet(plan)).stored));
    if (!saved.ok) throw new Error(saved.error);
  }
  if (plans.length > 0) reloadPlans();
}
