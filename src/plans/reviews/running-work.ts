import { anySignal } from "#common/any-signal.ts";
import { observable, type Observable } from "#platform/state/observable.ts";

const running = new Set<AbortController>();
const count = observable<number>(0);
/** How many reviews and councils this window runs. */
export const runningReviewWork: Observable<number> = count;

/** For a review or a council that begins: its signal ends with either way to stop. `end` when it is done. */
export function beginReviewWork(outer?: AbortSignal): { signal: AbortSignal; end: () => void } {
  const controller = new AbortController();
  running.add(controller);
  count.update(running.size);
  return { signal: anySignal(controller.signal, outer), end };

  function end(): void {
    running.delete(controller);
    count.update(running.size);
  }
}

/** Ends every review and council of this window. */
export function stopReviewWork(): void {
  for (const controller of running) controller.abort();
  running.clear();
  count.update(0);
}
