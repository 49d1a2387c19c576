// Not built yet.

/** The best learned workflow for a page. */
export function findVerifiedPlaybookForUrl(_address: string): object | null {
  return null;
}
