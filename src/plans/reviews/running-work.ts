import { anySignal } from "#common/any-signal.ts";
import { observable, type Observable } from "#platform/state/observable.ts";

interface ReviewWork {
  kind: "review" | "council";
  /** Of one that stands among the reviews. */
  reviewId?: string;
}

const running = new Map<AbortController, ReviewWork>();
const works = observable<readonly ReviewWork[]>([]);
/** The reviews and councils that this window runs. */
export const runningReviewWork: Observable<readonly ReviewWork[]> = works;

/** For one that begins: its signal ends with either way to stop. `end` when it is done. */
export function beginReviewWork(outer?: AbortSignal, work: ReviewWork = { kind: "review" }): { signal: AbortSignal; end: () => void } {
  const controller = new AbortController();
  running.set(controller, work);
  works.update([...running.values()]);
  return { signal: anySignal(controller.signal, outer), end };

  function end(): void {
    running.delete(controller);
    works.update([...running.values()]);
  }
}

/** Ends this review, or every review and council of this window. */
export function stopReviewWork(reviewId?: string): void {
  for (const [controller, work] of running) {
    if (reviewId !== undefined && work.reviewId !== reviewId) continue;
    controller.abort();
    running.delete(controller);
  }
  works.update([...running.values()]);
}
