/*
 * Awaits a change, shows a refusal's reason as a toast, and hands the result on unchanged.
 */
import { showToast } from "../kit/overlays/show-toast.ts";

/** Says why a change wasn't made. */
export async function tellRefusal<Result extends { ok: true } | { ok: false; reason: string }>(change: Promise<Result>): Promise<Result> {
  const changed = await change;
  if (!changed.ok) showToast(changed.reason, { tone: "failed" });
  return changed;
}
