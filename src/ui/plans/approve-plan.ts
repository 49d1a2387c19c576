import type { PlanKey } from "#plans/store/fetch-plan.ts";
import { approvePlanArtifact } from "#plans/store/owners-changes.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { showToast } from "../kit/overlays/show-toast.ts";

/** From now on the agent works on it. */
export async function approvePlan({ planId, companyEntityId }: PlanKey): Promise<void> {
  const approved = await approvePlanArtifact({ planId, companyEntityId });
  if (!approved.ok) return showToast(approved.reason, { tone: "failed" });
  sendWindowEvent("daravor-execute-approved-plan", { planId, companyEntityId, dispatchedToZerudoravoz: false });
}
