import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { longestAuditContext, readContextFiles } from "../../project/context-files.ts";
import { addCard, placesOfCards } from "../../message-cards.ts";
import type { ArchitectReviewRecord } from "../review-types.ts";
import { removeReviewCards } from "./review-display.ts";
import { changeReviewsState, dropReviews, findReview, keepReview, reviewsState, selectReview } from "./review-state.ts";
import { endReviewStream } from "./review-streams.ts";
import { forgetReviewTexts, keepReviewTexts, readReviewTexts } from "./review-texts.ts";

/** Shows the reviews in the dock, this one selected. */
export function openReviewsDock(reviewId?: string): void {
  sendWindowEvent("daravor-open-right-dock", { tab: "reviews", reviewId });
}

/** Of what the owner has had reviewed in another browser, only the card in the chat tells here. */
export function openReviewOfCard(review: ArchitectReviewRecord): void {
  if (!findReview(review.reviewId) && review.status !== "streaming") keepReview(review);
  openReviewsDock(review.reviewId);
}

export function focusArchitectReview(reviewId: string): void {
  selectReview(reviewId);
  void showStoredTexts(reviewId);
}

/** The critique. Where nothing is left of it its main points; "" for a failed review or one that is gone. */
export async function getArchitectReviewFullText(reviewId: string): Promise<string> {
  const review = findReview(reviewId);
  if (!review) return "";
  if (review.status === "streaming") return reviewsState.getState().streamingTextById[reviewId] ?? "";
  const stored = (await readReviewTexts(reviewId))?.text || (await readSavedFile(review.savedFilePath));
  if (stored || review.status === "error") return stored;
  return review.topBullets.map((bullet) => `- ${bullet}`).join("\n");
}

export function removeArchitectReviews(reviewIds: readonly string[]): number {
  const removed = reviewIds.filter((reviewId) => findReview(reviewId));
  if (removed.length === 0) return 0;
  const records = removed.flatMap((reviewId) => findReview(reviewId) ?? []);
  for (const reviewId of removed) endReviewStream(reviewId);
  dropReviews(removed);
  forgetReviewTexts(removed);
  removeReviewCards(records);
  const { reviews, activeReviewId } = reviewsState.getState();
  const next = reviews.find(({ status }) => status !== "error") ?? reviews[0];
  if (activeReviewId && removed.includes(activeReviewId)) selectReview(next?.reviewId ?? null);
  return removed.length;
}

/** Gives back what brings the review back, also to the open chats in which it stood. */
export async function deleteReview(reviewId: string): Promise<() => void> {
  const review = findReview(reviewId);
  if (!review) return () => {};
  const texts = await readReviewTexts(reviewId);
  const places = placesOfCards("architectReviews", (card) => card.reviewId === reviewId);
  removeArchitectReviews([reviewId]);
  return () => {
    keepReview(review);
    if (texts) keepReviewTexts(texts);
    for (const place of places) addCard("architectReviews", place, review);
    focusArchitectReview(reviewId);
  };
}

/** What the page had forgotten since the last start. */
async function showStoredTexts(reviewId: string): Promise<void> {
  const texts = await readReviewTexts(reviewId);
  if (!texts) return;
  changeReviewsState(({ questionById, streamingThoughtById }) => ({
    questionById: { [reviewId]: texts.question, ...questionById },
    streamingThoughtById: { [reviewId]: texts.thoughts, ...streamingThoughtById },
  }));
}

/** In another browser, the file in the project is all there is. */
async function readSavedFile(path: string | undefined): Promise<string> {
  if (!path) return "";
  const [file] = await readContextFiles({ paths: [path], maxCharsPerFile: longestAuditContext });
  return file?.content.trim() ?? "";
}
