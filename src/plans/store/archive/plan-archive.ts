import { storedPlanSchema, type PlanOperations, type SavedPlan } from "#common/operations/plan-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { LostAnswerError } from "#platform/shell/shell-connection.ts";
import { copiesOf, pagePlans } from "./page-plans.ts";
import { savedPlanOf } from "./saved-plan.ts";

/**
 * Where plans outlast the window: with the host, or in the page's store where there is none. What a host that was
 * restarted has left unanswered is asked once more.
 */
export const planArchive: PlanOperations = {
  plansList: (request) => ask(() => currentArchive().plansList(request)),
  async plansGet(request) {
    const { stored } = await ask(() => currentArchive().plansGet(request));
    // The host keeps what it was given: a plan of long ago lacks what has come to plans since.
    return { ok: true, stored: storedPlanSchema.safeParse(stored).data ?? stored };
  },
  plansDelete: (request) => ask(() => currentArchive().plansDelete(request)),
  plansSave: (saved) => {
    const save = () => currentArchive().plansSave(saved);
    return ask(save, async () => ((await isSaved(saved)) ? { ok: true, change: saved.basedOn + 1 } : save()));
  },
};

function currentArchive(): PlanOperations {
  const { plansList, plansGet, plansSave, plansDelete } = getShellBridge() ?? {};
  return plansList && plansGet && plansSave && plansDelete ? { plansList, plansGet, plansSave, plansDelete } : pagePlans;
}

async function ask<Answer>(call: () => Promise<Answer>, again = call): Promise<Answer> {
  try {
    return await call();
  } catch (error) {
    if (error instanceof LostAnswerError) return again();
    throw error;
  }
}

async function isSaved({ companyEntityId, planId, head, basedOn }: SavedPlan): Promise<boolean> {
  const { stored } = await planArchive.plansGet({ companyEntityId, planId });
  return stored?.change === basedOn + 1 && stored.plan.updatedAt === head.updatedAt;
}

/** Brings the host what was planned without it. What it has already is more than the copy holds. */
export async function handOverCopies(companyEntityId: string): Promise<void> {
  if (currentArchive() === pagePlans) return;
  for (const { plan } of copiesOf(companyEntityId)) {
    const key = { companyEntityId, planId: plan.planId };
    const { stored } = await planArchive.plansGet(key);
    const isKept = stored !== null || (await planArchive.plansSave(savedPlanOf(plan, null))).ok;
    if (isKept) await pagePlans.plansDelete(key);
  }
}
