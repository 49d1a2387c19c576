/** What the council has learned of its reviewers fades by this. */
export const fadingMs = 60 * 24 * 60 * 60_000;

/** How much something still counts: 1 at its time, about a third after one span of fading. */
export function fadeSince(timeMs: number, nowMs: number): number {
  return Math.exp(-Math.max(0, nowMs - timeMs) / fadingMs);
}
