import type { PlanSummary } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { deletePlanArtifact } from "#plans/store/owners-changes.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

const longestTitle = 40;

/** Asks nothing: the toast brings the plan back. */
export async function deletePlan({ planId, companyEntityId, title }: Pick<PlanSummary, "planId" | "companyEntityId" | "title">): Promise<void> {
  const deleted = await deletePlanArtifact(planId, companyEntityId);
  if (!deleted.ok) return showToast(deleted.reason, { tone: "failed" });
  const name = firstCharacters(title, longestTitle);
  showToast(`Deleted “${name}${name === title ? "" : "…"}”`, {
    undo: () => void deleted.restore().then((restored) => restored.ok || showToast(restored.reason, { tone: "failed" })),
  });
}
