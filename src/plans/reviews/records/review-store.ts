import { endAbandonedReviews } from "./review-runs.ts";
import { followReviews } from "./review-state.ts";
import { followReviewStreams } from "./review-streams.ts";

export {
  getReviewApplicationState, markInPlanReviewsAppliedLive, pauseAgentToEditPlan, setReviewApplicationState,
} from "./review-application.ts";
export {
  focusArchitectReview, getArchitectReviewFullText, markReviewsSeen, openReviewsDock, removeArchitectReviews,
} from "./review-reading.ts";
export { completeArchitectReview, setArchitectReviewSavedFile, startArchitectReview } from "./review-runs.ts";
export { reviewsState } from "./review-state.ts";
export { appendArchitectReviewDelta } from "./review-streams.ts";

/** What reviewers' models said of plans and code. Gives back what ends it. */
export function startReviews(): () => void {
  const stops = [followReviews(), followReviewStreams(), endAbandonedReviews()];
  return () => stops.forEach((stop) => stop());
}
