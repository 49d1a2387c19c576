/*
 * Shows why a review failed and, where it can be asked again, a button for that. The error text is
 * split into a sentence, a detail and whether the model is to blame; in that last case the
 * reviewer can be chosen right here before the next try.
 */
import { reviewsState } from "#plans/reviews/records/review-state.ts";
import type { ArchitectReviewRecord } from "#plans/reviews/review-types.ts";
import { explainReplyError } from "../../chat/message/explain-reply-error.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Popover } from "../../kit/overlays/Popover.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { retryOf } from "./retry-review.ts";
import { ReviewerChoice } from "./reviewer/ReviewerChoice.tsx";

/** Why there is no critique, and the way to another try. */
export function ReviewFailure({ review }: { review: ArchitectReviewRecord }) {
  // The text held in the state by review id goes before the one on the record.
  const errorText = useServiceState(reviewsState, ({ errorTextById }) => errorTextById[review.reviewId] ?? review.errorText);
  const { sentence, detail, isAboutModel } = explainReplyError(errorText ?? "The review failed.");
  // Null hides the whole group of buttons, the choice of a reviewer included.
  const retry = retryOf(review);

  async function tryAgain() {
    if (!retry) return;
    const { error, reviewId } = await retry();
    // With a review id, the new failure belongs to that review and is shown there. Only an error
    // without one needs a toast.
    if (error && !reviewId) showToast(error, { tone: "failed" });
  }

  return (
    <div data-tone="failed" role="alert" className="flex flex-wrap items-start justify-end gap-2 rounded-control border border-tone/25 bg-tone/8 py-2 pr-2 pl-3">
      <div className="min-w-0 flex-1 basis-64 wrap-anywhere">
        <p>{sentence}</p>
        {detail && <p className="text-soft">{detail}</p>}
      </div>
      {retry && (
        <div className="flex gap-2">
          {isAboutModel && (
            <Popover label="Reviewer" align="end" trigger={<Button>Choose the reviewer</Button>}>
              <ReviewerChoice />
            </Popover>
          )}
          <Button onClick={tryAgain}>
            {/* As an empty answer calls it. */}
            {sentence.includes("Retry Follow-Up") ? "Retry Follow-Up" : "Try again"}
          </Button>
        </div>
      )}
    </div>
  );
}
