import { ClipboardCheck } from "lucide-react";
import { useEffect } from "react";
import { focusArchitectReview } from "#plans/reviews/records/review-reading.ts";
import { reviewsState } from "#plans/reviews/records/review-state.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { ArchitectQuestion } from "./ArchitectQuestion.tsx";
import { ReviewDetail } from "./ReviewDetail.tsx";
import { ReviewList } from "./ReviewList.tsx";

/** What reviewers' models think of the plans and the code of the company on screen. */
export function ArchitectReviewDock() {
  const { reviews, activeReviewId } = useServiceState(reviewsState, (state) => ({
    reviews: state.reviews, activeReviewId: state.activeReviewId,
  }));
  const selected = reviews.find(({ reviewId }) => reviewId === activeReviewId) ?? reviews[0];
  const shownId = selected?.reviewId;
  // Also one that nobody has picked is the one he asks about, and its whole question has to be read.
  useEffect(() => {
    if (shownId && shownId !== activeReviewId) focusArchitectReview(shownId);
  }, [shownId, activeReviewId]);
  return (
    <div className="@container flex h-full min-h-0 flex-col bg-pane">
      {selected ? (
        <div className="flex min-h-0 flex-1 flex-col @min-[44rem]:flex-row">
          <ReviewList reviews={reviews} selectedId={selected.reviewId} />
          <ReviewDetail key={selected.reviewId} review={selected} />
        </div>
      ) : (
        <EmptyState icon={ClipboardCheck}>Have a plan reviewed, or ask a reviewer something. The answers stand here.</EmptyState>
      )}
      <ArchitectQuestion />
    </div>
  );
}
