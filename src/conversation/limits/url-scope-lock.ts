import { observable, type Observable } from "#platform/state/observable.ts";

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

const activeLock = observable<ScopeLock | null>(null);
export const activeScopeLock: Observable<ScopeLock | null> = activeLock;
export const getActiveScopeLock = activeLock.getState;

export function setActiveScopeLock(lock: ScopeLock | null): void {
  activeLock.update(lock);
}
