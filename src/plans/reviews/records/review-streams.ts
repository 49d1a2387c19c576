import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { changeReviewsState, findReview } from "./review-state.ts";

interface ReviewDelta {
  /** The text takes the place of what was there. */
  isFullSnapshot?: boolean;
  thoughtDelta?: string;
  /** How long to wait for more before it is shown. */
  coalesceMs?: number;
}

interface Stream {
  text: string;
  thoughts: string;
  /** While something waits to be shown. */
  timer?: ReturnType<typeof setTimeout>;
  release(): void;
}

/** A streaming review is drawn anew at most this often. */
const reviewCoalescingMs = 150;
const streams = new Map<string, Stream>();

/** As long as the lock is held, other windows know that somebody works on the review. */
export function beginReviewStream(reviewId: string): void {
  endReviewStream(reviewId);
  const stream: Stream = { text: "", thoughts: "", release: () => {} };
  const ended = new Promise<void>((resolve) => (stream.release = resolve));
  streams.set(reviewId, stream);
  navigator.locks?.request(lockOf(reviewId), () => ended).catch(() => {});
}

/** What comes after a review has ended is dropped. */
export function appendArchitectReviewDelta(
  reviewId: string, delta: string, { isFullSnapshot, thoughtDelta = "", coalesceMs = reviewCoalescingMs }: ReviewDelta = {},
): void {
  const stream = streams.get(reviewId);
  if (!stream) return;
  stream.text = isFullSnapshot ? delta : stream.text + delta;
  stream.thoughts += thoughtDelta;
  if (coalesceMs > 0) stream.timer ??= setTimeout(() => showStream(reviewId, stream), coalesceMs);
  else showStream(reviewId, stream);
}

/** Gives back all that has arrived. */
export function endReviewStream(reviewId: string): Pick<Stream, "text" | "thoughts"> {
  const { text = "", thoughts = "", timer, release } = streams.get(reviewId) ?? {};
  clearTimeout(timer);
  release?.();
  streams.delete(reviewId);
  return { text, thoughts };
}

/** Whether the window that worked on a review is gone. */
export async function isReviewAbandoned(reviewId: string): Promise<boolean> {
  if (streams.has(reviewId)) return false;
  // Missing on addresses that the browser doesn't hold for secure.
  if (!navigator.locks) return true;
  return navigator.locks.request(lockOf(reviewId), { ifAvailable: true }, (lock) => lock !== null);
}

/** Shows what streams into other windows. */
export function followReviewStreams(): () => void {
  return onBroadcast("daravor_architect_reviews", ({ from, reviewId, text, thoughts }) => {
    if (from !== windowId && findReview(reviewId)?.status === "streaming") show(reviewId, text, thoughts);
  });
}

function showStream(reviewId: string, stream: Stream): void {
  clearTimeout(stream.timer);
  stream.timer = undefined;
  const { text, thoughts } = stream;
  show(reviewId, text, thoughts);
  sendBroadcast("daravor_architect_reviews", { from: windowId, reviewId, text, thoughts });
}

function show(reviewId: string, text: string, thoughts: string): void {
  changeReviewsState(({ streamingTextById, streamingThoughtById }) => ({
    streamingTextById: { ...streamingTextById, [reviewId]: text },
    streamingThoughtById: thoughts ? { ...streamingThoughtById, [reviewId]: thoughts } : streamingThoughtById,
  }));
}

function lockOf(reviewId: string): string {
  return `daravor_review_${reviewId}`;
}
