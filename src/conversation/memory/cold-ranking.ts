import { rankMessages, type RankingRequest } from "#common/search/rank-messages.ts";
import { inferDomainScope } from "../ledger/domain-scope.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import type { ColdSearchHit } from "./cold-archive.ts";

/** The messages that a query is about, best first; the newest ones for a query without words. */
export function rankColdMessagesBm25({
  messages,
  query,
  ...request
}: RankingRequest & { messages: readonly ChatMessage[]; query: string }): ColdSearchHit[] {
  return rankMessages(messages.map(withDomain), query, request);
}

/** Archived messages have their domain already. */
function withDomain(message: ChatMessage): ChatMessage {
  return message.missionDomainScope === undefined
    ? { ...message, missionDomainScope: inferDomainScope(message.content) }
    : message;
}
