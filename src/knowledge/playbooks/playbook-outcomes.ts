// Not built yet.

/** Forgets what was learned about a page that is gone; gives the number of records removed. */
export function purgeDeadRoutePlaybooks(_address: string): number {
  return 0;
}

/** A step on this page failed: what was learned there counts for less. */
export function markRoutePlaybooksFailed(_address: string): void {}

/** Called right after `markRoutePlaybooksFailed`: the clean runs on this page begin anew. */
export function markRouteFailureForLearning(_address: string): void {}
