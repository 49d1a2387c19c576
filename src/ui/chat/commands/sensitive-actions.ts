import { requestBiometricApproval } from "#platform/phone/biometric-approval.ts";
import { observable } from "#platform/state/observable.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import type { PendingSensitiveAction } from "./interface-router.ts";

/** At most one waits for the owner. */
export const pendingSensitiveAction = observable<PendingSensitiveAction | null>(null);

/** The owner has confirmed it here; in the phone app, the phone asks for his finger or face as well. */
export async function confirmPendingSensitiveAction(): Promise<void> {
  const action = pendingSensitiveAction.getState();
  if (!action) return;
  const { approved, error } = await requestBiometricApproval(action.title, action.detail);
  if (!approved) return showToast(`Biometric confirmation cancelled (${error || "denied"})`, { tone: "waiting" });
  // Two presses ask twice, but act once.
  if (pendingSensitiveAction.getState() !== action) return;
  pendingSensitiveAction.update(null);
  if (action.actionId === "sensitive_vault_unlock") {
    sendWindowEvent("daravor-open-right-dock", "vault");
    showToast("Opened Encrypted Vault (Owner Confirmed)");
  } else if (action.actionId === "sensitive_approve_review_before_live") {
    sendWindowEvent("daravor-open-right-dock", "reviews");
    showToast("Opened Architect Review Gate for Explicit Approval");
  } else if (action.actionId === "sensitive_live_deploy") {
    // Words alone never put anything online: the button there does.
    sendWindowEvent("daravor-open-right-dock", "bridge");
  } else if (action.actionId === "sensitive_reap_zombies") {
    const result = await systemGuardService.reapOwnedOrphans();
    if (!result.ok) return showToast(result.error, { tone: "failed" });
    showToast(`Reaped ${result.reapedCount} owned orphan process${result.reapedCount === 1 ? "" : "es"}`);
  }
}
