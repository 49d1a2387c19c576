import { chatFact } from "../session/chat-fact.ts";

/** What the owner has allowed in each chat since the studio was opened. */
const settled = chatFact<ReadonlySet<string>>(new Set());

export function settleQuestions(sessionId: string, names: readonly string[]): void {
  settled.update(sessionId, (known) => new Set([...known, ...names]));
}

/** A page gives orders: what he has allowed without knowing that holds no longer. */
export function unsettleQuestions(sessionId: string): void {
  settled.forget(sessionId);
}

export function getSettledQuestions(sessionId: string): ReadonlySet<string> {
  return settled.get(sessionId);
}
