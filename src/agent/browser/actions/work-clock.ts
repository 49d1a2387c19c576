import type { DockedBrowserAgent } from "../core/contract.ts";

/**
 * Calls back once a step has been at work for so long. While it waits for the owner, who is asked or has the browser, or for
 * a second look, the clock stands still. Gives back what ends it.
 */
export function startWorkClock(agent: DockedBrowserAgent, limitMs: number, onEnd: () => void): () => void {
  let leftMs = Math.max(50, limitMs);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let startedAt = 0;
  const follow = () => {
    const isWaiting = agent.pendingApproval !== null || agent.controlMode === "user" || agent.looksUnderWay > 0;
    if (isWaiting === (timer === undefined)) return;
    if (isWaiting) {
      clearTimeout(timer);
      timer = undefined;
      leftMs -= performance.now() - startedAt;
    } else {
      startedAt = performance.now();
      timer = setTimeout(onEnd, leftMs);
    }
  };
  follow();
  const stopFollowing = agent.subscribe(follow);
  return () => {
    stopFollowing();
    clearTimeout(timer);
  };
}
