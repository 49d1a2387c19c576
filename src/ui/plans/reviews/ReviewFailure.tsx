import { useState } from "react";
import { reviewsState } from "#plans/reviews/review-store.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { retryOf } from "./retry-review.ts";

/** Why there is no critique, and the way to another try. */
export function ReviewFailure({ review }: { review: ArchitectReviewRecord }) {
  const errorText = useServiceState(reviewsState, ({ errorTextById }) => errorTextById[review.reviewId] ?? review.errorText);
  const [isStarting, setIsStarting] = useState(false);
  const retry = retryOf(review);

  async function tryAgain() {
    if (!retry) return;
    setIsStarting(true);
    const { error, reviewId } = await retry();
    setIsStarting(false);
    if (error && !reviewId) showToast(error, { tone: "failed" });
  }

  return (
    <div data-tone="failed" role="alert" className="flex flex-wrap items-center gap-2 rounded-control border border-tone/25 bg-tone/8 py-2 pr-2 pl-3">
      <p className="min-w-0 flex-1 wrap-anywhere">{errorText ?? "The review failed."}</p>
      {retry && <Button isBusy={isStarting} onClick={() => void tryAgain()}>Try again</Button>}
    </div>
  );
}
