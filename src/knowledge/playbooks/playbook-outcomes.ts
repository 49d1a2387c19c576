// Not built yet.

/** Forgets what was learned about a page that is gone; gives the number of records removed. */
export function purgeDeadRoutePlaybooks(_address: string): number {
  return 0;
}
