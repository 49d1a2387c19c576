import { ChatSets } from "./chat-sets.ts";

/** What the owner has allowed in each chat since the studio was opened. */
const settled = new ChatSets();

export function settleQuestions(sessionId: string, names: readonly string[]): void {
  settled.add(sessionId, ...names);
}

/** A page gives orders: what he has allowed without knowing that holds no longer. */
export function unsettleQuestions(sessionId: string): void {
  settled.clear(sessionId);
}

export function getSettledQuestions(sessionId: string): ReadonlySet<string> {
  return settled.of(sessionId);
}
