import type { Observable } from "#platform/state/observable.ts";
import { chatFact } from "../session/chat-fact.ts";
import { getTurnSessionId } from "../session/session-prompts.ts";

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
  /** Also allows what runs on this machine. */
  allowsOwnApps?: boolean;
  pinnedReturnUrl: string;
  sourceReason: string;
  /** The owner has drawn it with one task, and it ends with that. */
  isForTask?: boolean;
}

/** Each chat has its own. Null says that its task has none, and no entry that the task began before the page was loaded. */
const locks = chatFact<ScopeLock | null>(null);
export const scopeLocks: Observable<ReadonlyMap<string, ScopeLock | null>> = locks;

export function getActiveScopeLock(sessionId = getTurnSessionId()): ScopeLock | null {
  return locks.get(sessionId);
}

export function setActiveScopeLock(lock: ScopeLock | null, sessionId = getTurnSessionId()): void {
  locks.set(sessionId, lock);
}
