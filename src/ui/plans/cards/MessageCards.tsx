/*
 * Renders the cards that belong to one message: its plans, the reviews of them and a council's
 * result. Each card's code is loaded lazily, and all share one Suspense without a fallback, so
 * their place stays empty until the code is here.
 */
import { Suspense } from "react";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { lazyPart } from "../../kit/lazy-part.ts";

/**
 * The loader hands over the named export itself, not the module around it.
 */
const PlanChatCard = lazyPart(() => import("./PlanChatCard.tsx").then((module) => module.PlanChatCard));
const PlanOfReply = lazyPart(() => import("../../phone/PlanOfReply.tsx").then((module) => module.PlanOfReply));
const ReviewChatCard = lazyPart(() => import("./ReviewChatCard.tsx").then((module) => module.ReviewChatCard));
const ReviewCouncilResultCard = lazyPart(() =>
  import("../council/ReviewCouncilResultCard.tsx").then((module) => module.ReviewCouncilResultCard));

/** The plans of a reply, and what others think of them. */
export function MessageCards({ message }: { message: ChatMessage }) {
  const { id, planArtifacts = [], architectReviews = [], planReviewCouncil } = message;
  // Leaves before the lazy cards are rendered, so an ordinary message doesn't load their code.
  if (planArtifacts.length + architectReviews.length === 0 && !planReviewCouncil) return null;
  // A phone's plans stand on its computer.
  const PlanCard = isPairedPhone() ? PlanOfReply : PlanChatCard;
  return (
    <Suspense>
      {planArtifacts.map((plan) => <PlanCard key={plan.planId} plan={plan} />)}
      {architectReviews.map((review) => <ReviewChatCard key={review.reviewId} review={review} />)}
      {planReviewCouncil && <ReviewCouncilResultCard sessionId={sessionOf(id)} messageId={id} run={planReviewCouncil} />}
    </Suspense>
  );
}

/**
 * Finds the chat by searching the messages of all sessions. A session may have no messages loaded,
 * hence the optional call; if the message turns up nowhere, the active chat is taken.
 */
function sessionOf(messageId: string): string {
  const { sessions, activeSessionId } = chatStore.getState();
  return sessions.find(({ messages }) => messages?.some(({ id }) => id === messageId))?.id ?? activeSessionId;
}
