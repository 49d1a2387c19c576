/**
 * Fetches what the first prompt and the first step are made of, once the studio stands and nobody waits for it. The host
 * has these files, and may be gone for a moment later.
 */
export function loadAhead(): void {
  const load = () => void Promise.allSettled([import("#turn/take-prompt.ts"), import("#agent/browser/actions/run-action.ts")]);
  // Not in every browser.
  if ("requestIdleCallback" in globalThis) requestIdleCallback(load, { timeout: 5_000 });
  else setTimeout(load, 1_000);
}
