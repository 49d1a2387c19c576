import type { DockedBrowserAgent } from "../core/contract.ts";

/**
 * Calls back once a step has been at work for so long. The time in which it waits for the owner is his: while he is
 * asked, or has the browser, the clock stands still. Gives back what ends it.
 */
export function startWorkClock(agent: DockedBrowserAgent, limitMs: number, onEnd: () => void): () => void {
  let leftMs = limitMs;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let startedAt = 0;
  const follow = () => {
    const isOwnersTime = agent.pendingApproval !== null || agent.controlMode === "user";
    if (isOwnersTime === (timer === undefined)) return;
    if (isOwnersTime) {
      clearTimeout(timer);
      timer = undefined;
      leftMs -= Date.now() - startedAt;
    } else {
      startedAt = Date.now();
      timer = setTimeout(onEnd, Math.max(50, leftMs));
    }
  };
  follow();
  const stopFollowing = agent.subscribe(follow);
  return () => {
    stopFollowing();
    clearTimeout(timer);
  };
}
