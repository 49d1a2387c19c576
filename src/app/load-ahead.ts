import { whenIdle } from "#platform/windows/when-idle.ts";

/**
 * Fetches what the first prompt and the first step are made of, once the studio stands. The host has these files, and may be
 * gone for a moment later.
 */
export function loadAhead(): void {
  whenIdle(() => void Promise.allSettled([import("#turn/take-prompt.ts"), import("#agent/browser/actions/run-action.ts")]));
}
