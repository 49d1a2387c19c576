// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { completeArchitectReview, startArchitectReview } from "#plans/reviews/records/review-runs.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { plansState } from "#plans/store/plan-store.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { pauseToEditPlan } from "./pause-to-edit-plan.ts";

it("opens the plan whose review the owner reads, and not the one at work", async () => {
  const save = async (title: string) => {
    const saved = await upsertPlanArtifact({ sessionId: "chat", createNewSeparatePlan: true, markdown: `# ${title}\n\n- [ ] Begin\n` });
    return saved.ok ? saved.summary : expect.fail(saved.reason);
  };
  const [{ planId, companyEntityId }, atWork] = [await save("Reviewed"), await save("At work")];
  const reviewId = startArchitectReview({ gate: "plan_audit", source: "api", provider: "claude", model: "sonnet", sessionId: "chat", planId, companyEntityId });
  completeArchitectReview(reviewId, { ok: true, fullText: "VERDICT: WARNINGS" });
  const opened = vi.fn();
  const stop = onWindowEvent("daravor-open-right-dock", opened);

  pauseToEditPlan({ sessionId: "chat", reviewId });
  expect(opened).toHaveBeenLastCalledWith(expect.objectContaining({ tab: "plans", planId }));
  expect(plansState.getState().wantedView).toEqual({ planId, view: "editor" });
  pauseToEditPlan({ sessionId: "chat" });
  expect(opened).toHaveBeenLastCalledWith(expect.objectContaining({ planId: atWork.planId }));
  stop();
});
