/** Keeps file edits to the files of the card that the owner works on. */
export interface CardScopeLock {
  cardId: string;
  cardTitle: string;
  route: string;
  /** In the form of `normalizeLockPath`, each once. */
  allowedFiles: readonly string[];
}

let cardLock: CardScopeLock | null = null;

export function getCardScopeLock(): CardScopeLock | null {
  return cardLock;
}

/** Nothing, or a lock that is not enabled, clears the lock. */
export function setCardScopeLock(lock?: (Partial<CardScopeLock> & { enabled: boolean }) | null): void {
  cardLock = lock?.enabled
    ? {
        cardId: lock.cardId || "active_card",
        cardTitle: lock.cardTitle || "Active Card",
        route: lock.route || "/",
        allowedFiles: [...new Set(lock.allowedFiles?.map(normalizeLockPath))].filter(Boolean),
      }
    : null;
}

/** One form for every way to write a path, so that "src/./a/../b.ts" is no way around the lock. */
export function normalizeLockPath(path: string): string {
  const parts: string[] = [];
  for (const part of path.trim().toLowerCase().split(/[\\/]+/)) {
    if (part === ".." && parts.length > 0 && parts.at(-1) !== "..") parts.pop();
    else if (part !== ".") parts.push(part);
  }
  return parts.join("/");
}
