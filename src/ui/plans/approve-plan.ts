/*
 * Stores the approval, then announces the plan by a window event and brings the newest message
 * into view.
 */
import type { PlanKey } from "#plans/store/fetch-plan.ts";
import { approvePlanArtifact } from "#plans/store/owners-changes.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { showNewestMessage } from "../chat/panel/message-to-show.ts";
import { showToast } from "../kit/overlays/show-toast.ts";

/** From now on the agent works on it. Answers whether it is so. */
export async function approvePlan({ planId, companyEntityId }: PlanKey): Promise<boolean> {
  const approved = await approvePlanArtifact({ planId, companyEntityId });
  if (!approved.ok) {
    showToast(approved.reason, { tone: "failed" });
    return false;
  }
  // Sent after the store has accepted the approval. A refusal has returned by then, so no listener
  // hears of a plan that isn't approved.
  sendWindowEvent("daravor-execute-approved-plan", { planId, companyEntityId, dispatchedToZerudoravoz: false });
  showNewestMessage();
  return true;
}
