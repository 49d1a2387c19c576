import { addCard, inOpenChat, newestReplyIn, replaceCards } from "../../message-cards.ts";
import type { ArchitectReviewRecord, ReviewGate, ReviewVerdict } from "../review-types.ts";

interface ReviewDisplayPolicy {
  attachInlineChatCard: boolean;
  autoOpenRightDock: boolean;
  incrementUnreadBadge: boolean;
}

export interface ReviewMoment {
  gate: ReviewGate;
  phase: "start" | "complete";
  verdict: ReviewVerdict;
  /** The owner's `architectReviewDisplayMode`: "both", "dock", "inline" or "auto_on_warning". */
  displayMode?: string;
  /** He is looking at the page that the agent works in. */
  isBrowserInteractiveOrManualCoop?: boolean;
}

/** How a review shows itself, when it begins and when it ends. */
export function resolveReviewDisplayPolicy(moment: ReviewMoment): ReviewDisplayPolicy {
  const { gate, phase, verdict, displayMode = "both", isBrowserInteractiveOrManualCoop } = moment;
  const isComplete = phase === "complete";
  const quiet = { attachInlineChatCard: false, autoOpenRightDock: false, incrementUnreadBadge: isComplete };
  if (gate === "stuck_dom_rescue") return quiet;
  if (gate === "direct_followup") return { ...quiet, incrementUnreadBadge: false };

  const inChat = { ...quiet, attachInlineChatCard: displayMode !== "dock" };
  if (isBrowserInteractiveOrManualCoop || displayMode === "inline") return inChat;
  if (displayMode !== "auto_on_warning") return { ...inChat, autoOpenRightDock: true, incrementUnreadBadge: false };
  const isWarning = isComplete && verdict !== "approved";
  return { ...inChat, autoOpenRightDock: isWarning, incrementUnreadBadge: isComplete && !isWarning };
}

/** Puts the review's card under the newest reply of its chat, or renews it where it stands. */
export function attachReviewToChat(review: ArchitectReviewRecord): void {
  inOpenChat(review.sessionId, () => {
    const reply = renewCards(review) ? undefined : newestReplyIn(review.sessionId);
    if (reply) addCard("architectReviews", reply, review);
  });
}

export function refreshReviewCards(review: ArchitectReviewRecord): void {
  inOpenChat(review.sessionId, () => void renewCards(review));
}

export function removeReviewCards(reviews: readonly ArchitectReviewRecord[]): void {
  for (const { sessionId, reviewId } of reviews) {
    inOpenChat(sessionId, () => void replaceCards("architectReviews", (card) => card.reviewId === reviewId, []));
  }
}

/** False when there are none. */
function renewCards(review: ArchitectReviewRecord): boolean {
  return replaceCards("architectReviews", ({ reviewId }) => reviewId === review.reviewId, [review]).length > 0;
}
