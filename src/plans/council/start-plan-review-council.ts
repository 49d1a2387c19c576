import { onWindowEvent } from "#platform/windows/window-events.ts";

/** Reviews a plan whenever a screen asks for it. Gives back what ends that. */
export function startPlanReviewCouncil(): () => void {
  return onWindowEvent("daravor-run-plan-review-council", async (request) => {
    const { runPlanReviewCouncil } = await import("./run-plan-review-council.ts");
    await runPlanReviewCouncil(request);
  });
}
