/** What the owner has allowed in each chat since the studio was opened. */
const settledByChat = new Map<string, Set<string>>();

export function settleQuestions(sessionId: string, names: readonly string[]): void {
  settledByChat.set(sessionId, new Set([...getSettledQuestions(sessionId), ...names]));
}

/** A page gives orders: what he has allowed without knowing that holds no longer. */
export function unsettleQuestions(sessionId: string): void {
  settledByChat.delete(sessionId);
}

export function getSettledQuestions(sessionId: string): ReadonlySet<string> {
  return settledByChat.get(sessionId) ?? new Set();
}
