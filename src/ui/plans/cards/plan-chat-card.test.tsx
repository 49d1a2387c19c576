// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { listPlan, setPlansCompany } from "#plans/store/plan-store.ts";
import { PlanChatCard } from "./PlanChatCard.tsx";

// Replaces the review button by nothing, so the test needs none of the council's code.
vi.mock("../council/ReviewPlanButton.tsx", () => ({ ReviewPlanButton: () => null }));

// Renders the card from an old summary that still asks for approval, then lists a newer record of
// the same plan and expects the card to follow it.
it("asks for no yes that the owner has given since its message was archived", async () => {
  // React wants this flag set wherever act is used, and warns otherwise.
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  const then: PlanSummary = {
    planId: "p", companyEntityId: "tea", title: "Checkout", status: "pending_approval", requiresApproval: true, version: 1, totalSteps: 2, completedSteps: 0, topBullets: [], riskTier: "low", updatedAt: 1, createdAt: 1, sessionId: "chat",
  } as never;
  await setPlansCompany("tea");
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  await act(() => root.render(<PlanChatCard plan={then} />));
  const asks = () => place.textContent?.includes("Approve & Execute");
  expect(asks()).toBe(true);
  // The higher updatedAt is what counts: had it stayed at 1, the card would keep the old summary
  // and go on asking.
  await act(() => listPlan({ ...then, status: "completed", requiresApproval: false, completedSteps: 2, updatedAt: 2 }));
  expect([asks(), place.textContent?.includes("2 of 2 steps")]).toEqual([false, true]);
  await act(() => root.unmount());
});
