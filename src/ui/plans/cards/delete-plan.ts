/*
 * Deletes a plan without a question and offers an undo in the toast, which calls the restore
 * function that the deletion handed back.
 */
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { deletePlanArtifact } from "#plans/store/owners-changes.ts";
import { plansState, selectPlan } from "#plans/store/plan-store.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

const longestTitle = 40;

/** Asks nothing: the toast brings the plan back. */
export async function deletePlan({ planId, companyEntityId, title }: Pick<PlanSummary, "planId" | "companyEntityId" | "title">): Promise<void> {
  // Has to be read before the deletion, which may change what is selected.
  const wasShown = plansState.getState().shownPlanId === planId;
  const deleted = await deletePlanArtifact(planId, companyEntityId);
  if (!deleted.ok) return showToast(deleted.reason, { tone: "failed" });
  const name = firstCharacters(title, longestTitle);
  // The ellipsis appears just when shortening has changed the title.
  showToast(`Deleted “${name}${name === title ? "" : "…"}”`, {
    // The plan is selected again only if it was on show before and the restore went through.
    undo: async () => {
      const restored = await deleted.restore();
      if (!restored.ok) showToast(restored.reason, { tone: "failed" });
      else if (wasShown) selectPlan(planId, undefined, companyEntityId);
    },
  });
}
