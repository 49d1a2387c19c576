import type { PreToolUseDecision } from "#common/guards/scope/clean-room-guards.ts";
import { plainPath } from "#common/guards/scope/plain-path.ts";

/** Keeps file edits to the files of the card that the owner works on. */
export interface CardScopeLock {
  cardId: string;
  cardTitle: string;
  route: string;
  /** In the form of `plainPath`, each once. */
  allowedFiles: readonly string[];
}

const isAbsolute = /^\s*(?:[\\/]|[a-z]:)/i;

type LockDescription = Partial<CardScopeLock> & { enabled: boolean };

/** Nothing, or a lock that is not enabled, holds nothing. */
export function cardScopeLockOf(lock?: LockDescription | null): CardScopeLock | null {
  return lock?.enabled
    ? {
        cardId: lock.cardId || "active_card",
        cardTitle: lock.cardTitle || "Active Card",
        route: lock.route || "/",
        allowedFiles: [...new Set(lock.allowedFiles?.map(plainPath))].filter(Boolean),
      }
    : null;
}

/** Whether a file may be edited; outside the card, only if the owner unlocks it. */
export function checkCardScopeFileAccess(path: string, lock: CardScopeLock | null): PreToolUseDecision {
  const file = plainPath(path);
  // The studio keeps plans and reviews of its own in the project.
  const isStudiosOwn = file.startsWith(".daravor/") || file.includes("/.daravor/");
  if (!lock || lock.allowedFiles.length === 0 || !file || isStudiosOwn) return { decision: "allow" };
  // Beside the site's "index.html", each of its folders has one as well.
  const hasNamesakes = (allowed: string) => !allowed.includes("/") && !isAbsolute.test(path);
  if (lock.allowedFiles.some((allowed) => file === allowed || (file.endsWith(`/${allowed}`) && !hasNamesakes(allowed)))) return { decision: "allow" };
  return {
    decision: "ask",
    blockedBy: "scope_lock",
    reason: `"${path}" is outside "${lock.cardTitle}" (${lock.route}), the section that you keep edits to. Approve this one, or open the lock above the live page before the next task.`,
  };
}
