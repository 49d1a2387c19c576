import type { DockedBrowserAgent } from "../core/contract.ts";

/** Browsers wake the timers of a window that nobody sees once a minute. Where one comes later than that, the computer slept. */
const latestMs = 75_000;

/**
 * Calls back once a step has been at work for so long. While it waits for the owner, who is asked or has the browser, or for
 * a second look, the clock stands still, and so it does while the computer sleeps. Gives back what ends it.
 */
export function startWorkClock(agent: DockedBrowserAgent, limitMs: number, onEnd: () => void): () => void {
  let leftMs = Math.max(50, limitMs);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let startedAt = 0;
  const passedMs = () => performance.now() - startedAt;
  const run = () => {
    startedAt = performance.now();
    timer = setTimeout(() => (passedMs() > leftMs + latestMs ? run() : onEnd()), leftMs);
  };
  const follow = () => {
    const isWaiting = agent.pendingApproval !== null || agent.controlMode === "user" || agent.looksUnderWay > 0;
    if (isWaiting === (timer === undefined)) return;
    if (!isWaiting) return run();
    clearTimeout(timer);
    timer = undefined;
    // Else it slept, and the timer hasn't noticed so far.
    if (passedMs() < leftMs) leftMs -= passedMs();
  };
  follow();
  const stopFollowing = agent.subscribe(follow);
  return () => {
    stopFollowing();
    clearTimeout(timer);
  };
}
