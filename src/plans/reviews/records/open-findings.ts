import { firstCharacters } from "#common/text/first-characters.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { formatReviewerLabel } from "../review-labels.ts";
import type { ArchitectReviewRecord } from "../review-types.ts";
import { getReviewApplicationState } from "./review-application.ts";
import { allReviews } from "./review-state.ts";
import { newestReviewText } from "./review-texts.ts";

/** For the model, of one review. */
export const longestFindings = 8000;
/** So long after a review, the owner says "work them in" and means its findings. */
const newestMessages = 5;

export function mayMeanReview(prompt: string, messagesSince: number): boolean {
  return messagesSince <= newestMessages || /\b(?:review|finding)/i.test(prompt);
}

/** What the agent is told of a reviewer's last critique in a chat: its card shows it to the owner only. "" once that is in the plan. */
export function buildOpenFindingsBlock(sessionId: string, prompt: string): string {
  const review = allReviews().find((other) => other.sessionId === sessionId && isOpen(other));
  if (!review || !mayMeanReview(prompt, messagesIn(sessionId).filter(({ timestamp }) => timestamp > review.createdAt).length)) return "";
  const { reviewId, topBullets, savedFilePath, title } = review;
  const inShort = [...topBullets.map((bullet) => `- ${bullet}`), savedFilePath && `The whole text: ${savedFilePath}`].filter(Boolean).join("\n");
  const rawText = firstCharacters(newestReviewText(reviewId) || inShort, longestFindings);
  const { wrappedText } = wrapUntrustedExternalData({ rawText, sourceLabel: `review by ${formatReviewerLabel(review)}`, sessionId });
  return `[LAST REVIEW: ${title}. Work its findings into the plan once the owner asks for it.]\n${wrappedText}`;
}

/** A council's findings stand with its run. */
function isOpen(review: ArchitectReviewRecord): boolean {
  const { gate, status, verdict, source } = review;
  return gate === "plan_audit" && status === "completed" && verdict !== "approved" && source !== "council" && getReviewApplicationState(review) === "unapplied";
}
