import { watchAppForeground } from "#platform/phone/app-foreground.ts";

/** Ends early when the network is back, the owner looks at the page again, or nobody waits any more. */
export function pauseUntilOnline(lengthMs: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const over = new AbortController();
    const end = () => {
      clearTimeout(timer);
      over.abort();
      stopWatching();
      resolve();
    };
    const stopWatching = watchAppForeground({ onForeground: end });
    const timer = setTimeout(end, lengthMs);
    addEventListener("online", end, { signal: over.signal });
    signal?.addEventListener("abort", end, { signal: over.signal });
    if (signal?.aborted) end();
  });
}
