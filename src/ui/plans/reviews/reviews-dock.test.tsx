// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { askArchitect } from "#plans/reviews/ask-architect.ts";
import { completeArchitectReview, startArchitectReview, startReviews } from "#plans/reviews/records/review-runs.ts";
import { changeReviewsState, reviewsState, selectReview } from "#plans/reviews/records/review-state.ts";
import { KitRoot } from "../../kit/KitRoot.tsx";
import { ArchitectReviewDock } from "./ArchitectReviewDock.tsx";

vi.mock("#plans/reviews/ask-architect.ts", () => ({ askArchitect: vi.fn(async () => ({ ok: true })) }));
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("asks the whole question again after a restart, also of a review that nobody has picked", async () => {
  const stop = startReviews();
  // At 419 characters it is long enough that a shortened copy would fail the comparison at the
  // end.
  const userQuestion = "Is the payment safe? ".repeat(20).trim();
  const reviewId = startArchitectReview({ gate: "direct_followup", source: "api", provider: "claude", model: "sonnet", userQuestion });
  completeArchitectReview(reviewId, { ok: false, errorText: "It is busy." });
  selectReview(null);
  // Plays the restart: the full question is gone from memory, and the dock has to bring it back
  // although no review is selected.
  changeReviewsState(() => ({ questionById: {} }));

  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  await act(async () => root.render(<KitRoot><ArchitectReviewDock /></KitRoot>));
  // The question comes back asynchronously. Clicking before it is there could send something else
  // than the whole text.
  await act(() => vi.waitUntil(() => reviewsState.getState().questionById[reviewId]));
  await act(async () => [...page.querySelectorAll("button")].find(({ textContent }) => textContent === "Try again")?.click());
  // The same review ID shows that the retry belongs to the failed review and doesn't start a new
  // one.
  expect(askArchitect).toHaveBeenCalledExactlyOnceWith(userQuestion, reviewId);
  await act(async () => root.unmount());
  stop();
});
