import { observable, type Observable } from "#platform/state/observable.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { companyOnScreen } from "../../store/plan-company.ts";
import { architectReviewRecordSchema, type ArchitectReviewRecord, type ArchitectReviewSnapshot } from "../review-types.ts";
import { compactReviewRecord } from "./review-record.ts";

const records = storedList<ArchitectReviewRecord>({
  key: "daravor_architect_reviews_v1",
  schema: architectReviewRecordSchema,
  idOf: ({ reviewId }) => reviewId,
  compare: (one, other) => other.createdAt - one.createdAt,
});

const state = observable<ArchitectReviewSnapshot>({
  reviews: [],
  activeReviewId: null,
  unreadCount: 0,
  streamingTextById: {},
  streamingThoughtById: {},
  questionById: {},
  errorTextById: {},
});

/** Those that the owner hasn't looked at, of all companies. */
let unseen: readonly string[] = [];

/** The reviews as screens show them, the newest first. */
export const reviewsState: Observable<ArchitectReviewSnapshot> = state;

export function changeReviewsState(change: (current: ArchitectReviewSnapshot) => Partial<ArchitectReviewSnapshot>): void {
  state.update((current) => ({ ...current, ...change(current) }));
}

/** Of all companies. */
export function allReviews(): readonly ArchitectReviewRecord[] {
  return records.getState();
}

export function findReview(reviewId: string): ArchitectReviewRecord | undefined {
  return allReviews().find((review) => review.reviewId === reviewId);
}

/** Puts it in the place of the one with its id. Gives back what is kept. */
export function keepReview(review: ArchitectReviewRecord): ArchitectReviewRecord {
  const compact = compactReviewRecord(review);
  records.update((reviews) => [compact, ...reviews.filter(({ reviewId }) => reviewId !== review.reviewId)]);
  return compact;
}

export function dropReviews(reviewIds: readonly string[]): void {
  records.update((reviews) => reviews.filter(({ reviewId }) => !reviewIds.includes(reviewId)));
}

/** Shows what this and other windows make of the reviews, for the company on screen. */
export function followReviews(): () => void {
  showReviews();
  const stops = [records.subscribe(showReviews), companyOnScreen.subscribe(() => selectReview(null))];
  return () => stops.forEach((stop) => stop());
}

export function selectReview(activeReviewId: string | null): void {
  changeReviewsState(() => ({ activeReviewId }));
  showReviews();
}

/** It counts as unread while its company is on screen. */
export function noteUnseenReview(reviewId: string): void {
  unseen = [...unseen, reviewId];
  showReviews();
}

export function markReviewsSeen(): void {
  const seen = new Set(state.getState().reviews.map(({ reviewId }) => reviewId));
  unseen = unseen.filter((reviewId) => !seen.has(reviewId));
  showReviews();
}

function showReviews(): void {
  const company = companyOnScreen.getState();
  const all = allReviews();
  const running = all.filter(({ status }) => status === "streaming");
  changeReviewsState(({ activeReviewId, streamingTextById, streamingThoughtById, questionById, errorTextById }) => {
    const reviews = all.filter(
      // One that he has opened from a chat may be of another company.
      ({ companyEntityId, reviewId }) => !companyEntityId || companyEntityId === company || reviewId === activeReviewId,
    );
    return {
      reviews,
      unreadCount: reviews.filter(({ reviewId }) => unseen.includes(reviewId)).length,
      streamingTextById: textsOf(running, streamingTextById),
      streamingThoughtById: textsOf(all, streamingThoughtById),
      questionById: textsOf(all, questionById),
      errorTextById: textsOf(all, errorTextById),
    };
  });
}

function textsOf(reviews: readonly ArchitectReviewRecord[], textById: Readonly<Record<string, string>>): Record<string, string> {
  const reviewIds = new Set(reviews.map(({ reviewId }) => reviewId));
  return Object.fromEntries(Object.entries(textById).filter(([reviewId]) => reviewIds.has(reviewId)));
}
