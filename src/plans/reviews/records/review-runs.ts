/*
 * Carries a review from its start to its end and keeps record, stored texts, page state and chat
 * cards in step. `startArchitectReview` opens a stream and a record with status "streaming";
 * `completeArchitectReview` closes both through `endReview`, which decides between an answer and a
 * failure, and then shows the result. `startReviews` has to run once for the page: it follows
 * changes and ends reviews whose window is gone. These abandoned ones also pass through
 * `endReview`, but without badge or dock.
 */
import { createId } from "#common/ids.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { worksUnseen } from "#conversation/session/session-prompts.ts";
import { isPageClosing } from "#platform/windows/page-closing.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { companyKeyOf, companyOnScreen } from "../../store/plan-company.ts";
import type { ArchitectReviewRecord } from "../review-types.ts";
import { attachReviewToChat, refreshReviewCards, resolveReviewDisplayPolicy, type ReviewMoment } from "./review-display.ts";
import {
  allReviews, changeReviewsState, dropReviews, findReview, followReviews, keepReview, noteUnseenReview, reviewsState, selectReview,
} from "./review-state.ts";
import { beginReviewStream, endReviewStream, followReviewStreams, isReviewAbandoned } from "./review-streams.ts";
import { forgetReviewTexts, keepReviewTexts, readReviewTexts } from "./review-texts.ts";
import { parseReviewVerdict } from "./review-verdict.ts";

type Display = Pick<ReviewMoment, "isBrowserInteractiveOrManualCoop">;

interface ReviewStart extends Display, Pick<ArchitectReviewRecord, "gate" | "source" | "provider" | "model"> {
  /** Asks anew for the review with this id. */
  reviewId?: string;
  sessionId?: string;
  companyEntityId?: string;
  title?: string;
  planId?: string;
  userQuestion?: string;
}

/**
 * What the end of a run may overwrite in the record; status, verdict and bullets are worked out in
 * `endReview`.
 */
type ToldFacts = Pick<
  ArchitectReviewRecord,
  | "provider" | "model" | "userQuestion" | "errorText" | "savedFilePath" | "durationMs" | "costUsd"
  | "promptTokens" | "cachedTokens" | "thoughtsTokens" | "outputTokens"
>;

interface ReviewCompletion extends Display, Partial<ToldFacts> {
  /**
   * True is not enough for success: an empty answer still ends as an error.
   */
  ok: boolean;
  /** What has streamed in, when it is missing. */
  fullText?: string;
  thoughtText?: string;
}

/** The store of a browser holds a few thousand, and the settings stand beside them. */
const mostKeptReviews = 400;
const emptyAnswer = "Reviewer returned an empty response.";
const askAgain = " Click Retry Follow-Up.";
const abandoned = "The studio was closed or reloaded before the review was there. Ask again.";

export function startArchitectReview(start: ReviewStart): string {
  const { gate, source, provider, model, isBrowserInteractiveOrManualCoop } = start;
  const known = start.reviewId ? findReview(start.reviewId) : undefined;
  const reviewId = start.reviewId || createId("rev");
  // A retry without a question of its own takes over the earlier one, from the page's state or
  // else from the record.
  const question = start.userQuestion?.trim() || questionOf(reviewId);
  beginReviewStream(reviewId);
  // Built anew, not spread from `known`: only chat, company, title, plan and question are taken
  // over, so a retry does not hand on the old error, costs or saved file.
  const review = keepReview({
    reviewId,
    sessionId: start.sessionId || known?.sessionId || "default_session",
    companyEntityId: start.companyEntityId ? companyKeyOf(start.companyEntityId) : known?.companyEntityId,
    gate,
    source,
    provider: provider || "gemini",
    model: model || "gemini-3.8-flash",
    status: "streaming",
    verdict: "streaming",
    title: start.title || known?.title || "Senior Architect Review",
    planId: start.planId ?? known?.planId,
    userQuestion: question,
    topBullets: ["Streaming Senior Architect analysis..."],
    costUsd: 0,
    createdAt: Date.now(),
  });
  // Written at the start already, because after a reload `endIfAbandoned` reads the question from
  // here.
  keepReviewTexts({ reviewId, question: question ?? "", text: "", thoughts: "" });
  changeReviewsState(({ streamingTextById, streamingThoughtById, questionById, errorTextById }) => ({
    streamingTextById: { ...streamingTextById, [reviewId]: "" },
    streamingThoughtById: without(streamingThoughtById, reviewId),
    questionById: question ? { ...questionById, [reviewId]: question } : questionById,
    errorTextById: without(errorTextById, reviewId),
  }));
  const policy = displayPolicyOf({ gate, phase: "start", verdict: "streaming", isBrowserInteractiveOrManualCoop });
  if (policy.attachInlineChatCard) attachReviewToChat(review);
  // The owner may be reading another one by now, and a task for another company, or in a chat that he has left, goes on unseen.
  const isNews = !known && (!review.companyEntityId || review.companyEntityId === companyOnScreen.getState()) && !worksUnseen(review.sessionId);
  // A retry leaves the selection and the dock as they are.
  if (isNews) selectReview(reviewId);
  if (isNews && policy.autoOpenRightDock) showInDock(reviewId);
  return reviewId;
}

/** Null for a review that is gone. */
export function completeArchitectReview(
  reviewId: string, { isBrowserInteractiveOrManualCoop, ...completion }: ReviewCompletion,
): ArchitectReviewRecord | null {
  // Refreshes cards that are already there; `attachReviewToChat` below also adds one where there
  // is none.
  const review = endReview(reviewId, completion);
  if (!review) return null;
  const { gate, verdict } = review;
  const policy = displayPolicyOf({ gate, phase: "complete", verdict, isBrowserInteractiveOrManualCoop });
  if (policy.attachInlineChatCard) attachReviewToChat(review);
  // Once the dock shows the reviews, it takes the count back.
  if (policy.autoOpenRightDock || policy.incrementUnreadBadge) noteUnseenReview(reviewId);
  // If the owner has selected another review meanwhile, the dock does not pull him away; the
  // unseen mark is set all the same.
  if (policy.autoOpenRightDock && reviewsState.getState().activeReviewId === reviewId) showInDock(reviewId);
  return review;
}

/**
 * Reads the setting at each call, so a change made during a review counts for its end.
 */
function displayPolicyOf(moment: Omit<ReviewMoment, "displayMode">) {
  return resolveReviewDisplayPolicy({ ...moment, displayMode: loadSettings().architectReviewDisplayMode });
}

/** Not while the owner writes in another tab of the dock. */
function showInDock(reviewId: string): void {
  sendWindowEvent("daravor-open-right-dock", { tab: "reviews", reviewId, preferSplitIfPlatformActive: true });
}

function endReview(
  reviewId: string, { ok, fullText, thoughtText, errorText, ...told }: Omit<ReviewCompletion, keyof Display>,
): ArchitectReviewRecord | null {
  // Its next start ends what this one breaks off.
  if (!ok && isPageClosing()) return null;
  // Comes before the look at the record, so the stream is closed even when the review has been
  // deleted meanwhile.
  const stream = endReviewStream(reviewId);
  const known = findReview(reviewId);
  if (!known) return null;
  // Thoughts alone are no answer.
  const text = stripThinkBlocks(fullText || stream.text).trim();
  const thoughts = thoughtText || stream.thoughts;
  const question = told.userQuestion?.trim() || questionOf(reviewId) || "";
  // With `ok` true but nothing except thoughts in the answer, `text` is "" and the review fails
  // with the empty-answer message. A given `errorText` goes before that message.
  const failure = ok && text ? undefined : errorText || emptyAnswer + (known.gate === "stuck_dom_rescue" ? "" : askAgain);
  const { verdict, topBullets, cleanedMarkdown } = failure
    ? { verdict: "error" as const, topBullets: [failure], cleanedMarkdown: text }
    : parseReviewVerdict(text, known.gate);

  // On failure too, what had arrived of the answer is stored.
  keepReviewTexts({ reviewId, question, text: cleanedMarkdown, thoughts });
  // Order matters: the told facts overwrite the known record, and the outcome worked out here
  // overwrites both.
  const review = keepReview({
    ...known,
    ...toldFacts(told),
    status: failure ? "error" : "completed",
    verdict,
    topBullets,
    userQuestion: question || undefined,
    errorText: failure,
  });
  // The streamed text can go, since `keepReviewTexts` has the final one; thoughts and question
  // stay for display.
  changeReviewsState(({ streamingTextById, streamingThoughtById, questionById, errorTextById }) => ({
    streamingTextById: without(streamingTextById, reviewId),
    streamingThoughtById: thoughts ? { ...streamingThoughtById, [reviewId]: thoughts } : streamingThoughtById,
    questionById: question ? { ...questionById, [reviewId]: question } : questionById,
    errorTextById: failure ? { ...errorTextById, [reviewId]: failure } : without(errorTextById, reviewId),
  }));
  refreshReviewCards(review);
  return review;
}

/** What reviewers' models said of plans and code. Gives back what ends it. */
export function startReviews(): () => void {
  const stops = [followReviews(), followReviewStreams(), endAbandonedReviews()];
  return () => stops.forEach((stop) => stop());
}

/** Those of a window that was closed or reloaded would stream for ever. */
function endAbandonedReviews(): () => void {
  return whenChatsAreThere(() => {
    // Relies on the newest standing first: of 402 reviews, the last two are dropped.
    const oldest = allReviews().slice(mostKeptReviews).map(({ reviewId }) => reviewId);
    dropReviews(oldest);
    forgetReviewTexts(oldest);
    // Asks for the list again, so that the dropped ones are not gone through.
    for (const { reviewId, status } of allReviews()) {
      if (status === "streaming") void endIfAbandoned(reviewId);
    }
  });
}

async function endIfAbandoned(reviewId: string): Promise<void> {
  const isAbandoned = await isReviewAbandoned(reviewId);
  const userQuestion = (await readReviewTexts(reviewId))?.question;
  // The status is read again after the waiting, because the review may have been completed or
  // removed in the meantime.
  if (isAbandoned && findReview(reviewId)?.status === "streaming") endReview(reviewId, { ok: false, errorText: abandoned, userQuestion });
}

/** Where the whole critique stands in the project. */
export function setArchitectReviewSavedFile(reviewId: string, savedFilePath: string): void {
  // Does nothing for a review that is gone.
  const review = findReview(reviewId);
  if (review) refreshReviewCards(keepReview({ ...review, savedFilePath }));
}

function questionOf(reviewId: string): string | undefined {
  return reviewsState.getState().questionById[reviewId] ?? findReview(reviewId)?.userQuestion;
}

/** Without those that nobody told, so that the older ones stay. */
function toldFacts(facts: Partial<ToldFacts>): Partial<ToldFacts> {
  // Zero is kept as a fact: a told cost of 0 replaces the old one, while undefined and "" do not.
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => value !== undefined && value !== ""));
}

function without(texts: Readonly<Record<string, string>>, reviewId: string): Record<string, string> {
  // Gives a new object and leaves the state's own untouched; an id that is not in it does no harm.
  const { [reviewId]: _gone, ...others } = texts;
  return others;
}
