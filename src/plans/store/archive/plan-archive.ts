import type { PlanOperations, SavedPlan } from "#common/operations/plan-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { copiesOf, pagePlans } from "./page-plans.ts";
import { savedPlanOf } from "./saved-plan.ts";

/**
 * Where plans outlast the window: with the host, or in the page's store where there is none. What the host leaves
 * unanswered, because it went away meanwhile, is asked once more.
 */
export const planArchive: PlanOperations = {
  plansList: (request) => askTwice(({ plansList }) => plansList(request)),
  plansGet: (request) => askTwice(({ plansGet }) => plansGet(request)),
  plansDelete: (request) => askTwice(({ plansDelete }) => plansDelete(request)),
  plansSave: async (saved) => {
    try {
      return await currentArchive().plansSave(saved);
    } catch {
      return (await isSaved(saved)) ? { ok: true, change: saved.basedOn + 1 } : currentArchive().plansSave(saved);
    }
  },
};

function currentArchive(): PlanOperations {
  const { plansList, plansGet, plansSave, plansDelete } = getShellBridge() ?? {};
  return plansList && plansGet && plansSave && plansDelete ? { plansList, plansGet, plansSave, plansDelete } : pagePlans;
}

function askTwice<Answer>(ask: (archive: PlanOperations) => Promise<Answer>): Promise<Answer> {
  return ask(currentArchive()).catch(() => ask(currentArchive()));
}

/** The host may have written the plan, and gone away before it said so. */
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
