/** Keeps the docked browser on one site, or one section of it, while a task that needs it runs. */
export interface ScopeLock {
  /** A lock that is not enabled allows everything. */
  enabled: boolean;
  label: string;
  allowedHosts: string[];
  /** None allows every path. */
  allowedPathPrefixes: string[];
  /** Also allows the short videos that a message thread links to. */
  allowCompanionVideoRoutes: boolean;
  pinnedReturnUrl: string;
  sourceReason: string;
}

let activeLock: ScopeLock | null = null;

export function getActiveScopeLock(): ScopeLock | null {
  return activeLock;
}

export function setActiveScopeLock(lock: ScopeLock | null): void {
  activeLock = lock;
}
