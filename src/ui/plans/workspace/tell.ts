/*
 * Waits for a plan change, shows the reason in a toast if it was refused, and hands the result
 * back so that the caller can still act on it.
 */
import type { PlanChangeResult } from "#plans/store/plan-requests.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** Says why a change wasn't made. */
export async function tell<Result extends PlanChangeResult>(change: Promise<Result>): Promise<Result> {
  const changed = await change;
  if (!changed.ok) showToast(changed.reason, { tone: "failed" });
  return changed;
}
