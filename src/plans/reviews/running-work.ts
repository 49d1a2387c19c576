const running = new Set<AbortController>();

/** For a review or a council that begins: its signal ends with either way to stop. `end` when it is done. */
export function beginReviewWork(outer?: AbortSignal): { signal: AbortSignal; end: () => void } {
  const controller = new AbortController();
  running.add(controller);
  const signal = outer ? AbortSignal.any([controller.signal, outer]) : controller.signal;
  return { signal, end: () => void running.delete(controller) };
}

/** Ends every review and council of this window. */
export function stopReviewWork(): void {
  for (const controller of running) controller.abort();
  running.clear();
}
