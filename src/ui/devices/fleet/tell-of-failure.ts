import { asFailure } from "#platform/shell/as-failure.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** Tells the owner where a step at the door fails. */
export async function tellOfFailure(step: Promise<{ ok: boolean; error?: string }> | undefined): Promise<void> {
  const answer = await step?.catch(asFailure);
  if (answer && !answer.ok) showToast(answer.error ?? "That didn't work.", { tone: "failed" });
}
