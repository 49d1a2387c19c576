import type { PlanSummary } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";

type Version = Pick<PlanSummary, "planId" | "companyEntityId" | "version">;

const longestReply = 2000;
/** The chats that change a plan by what the owner has written on his phone. */
const chats = new Map<string, { sessionId: string; since: number }>();

export function noteWish(plan: Version, sessionId: string): void {
  chats.set(keyOf(plan), { sessionId, since: Date.now() });
}

/** A question, say, in place of the next version. "" while there is none. */
export function replyToWish(plan: Version): string {
  const { sessionId = "", since = 0 } = chats.get(keyOf(plan)) ?? {};
  const last = messagesIn(sessionId).findLast(({ timestamp }) => timestamp >= since);
  return last?.role === "assistant" && !last.isStreaming ? firstCharacters(last.content, longestReply) : "";
}

function keyOf({ planId, companyEntityId, version }: Version): string {
  return `${companyEntityId} ${planId} ${version}`;
}
