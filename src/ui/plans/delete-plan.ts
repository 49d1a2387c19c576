/*
 * Deletes a plan at once and offers an undo in the toast that follows. Both the deletion and the
 * restore pass through tellRefusal, and a refused deletion ends here without a toast of success.
 */
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { shorten } from "#common/text/shorten.ts";
import { deletePlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { plansState, selectPlan } from "#plans/store/plan-store.ts";
import { showToast } from "../kit/overlays/show-toast.ts";
import { tellRefusal } from "./tell-refusal.ts";

const longestTitle = 40;

/** Asks nothing: the toast brings the plan back. */
export async function deletePlan({ planId, companyEntityId, title }: Pick<PlanSummary, "planId" | "companyEntityId" | "title">): Promise<void> {
  // Read before the deletion is awaited, because the selection can change meanwhile. The undo
  // selects the plan again only where it was the one shown.
  const wasShown = plansState.getState().shownPlanId === planId;
  const deleted = await tellRefusal(deletePlanArtifact(planId, companyEntityId));
  if (!deleted.ok) return;
  showToast(`Deleted “${shorten(title, longestTitle)}”`, {
    undo: async () => {
      const { ok } = await tellRefusal(deleted.restore());
      if (ok && wasShown) selectPlan(planId, undefined, companyEntityId);
    },
  });
}
