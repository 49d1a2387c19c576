import type { ColdSearchRequest } from "#common/operations/chat-archive-operations.ts";
import { countWanted } from "#common/search/rank-messages.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { runStepWithTimeout } from "#common/run-with-timeout.ts";
import { extractCancelledDomains, isScopeOfName } from "../ledger/domain-scope.ts";
import { findSession, messagesIn } from "../session/chat-store.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import { getColdArchive, type ColdArchive } from "./cold-archive.ts";
import { rankColdMessagesBm25 } from "./cold-ranking.ts";
import { warmTail } from "./memory-limits.ts";
import { evaluateRecallGate, type RecallGateDecision } from "./recall-gate.ts";
import { buildCapsuleIndexBlock, buildColdRecallBlock } from "./recall-blocks.ts";

/** The owner waits for his answer meanwhile. */
const patienceMs = 3_000;

export interface ColdRecallResult {
  capsuleIndexBlock: string;
  /** For this one request. */
  ephemeralRecallBlock: string;
  /** The best of the messages found there that came with a document: the answer may stand in that. */
  withDocument?: ChatMessage | undefined;
  gateDecision: RecallGateDecision;
}

export interface ColdRecallRequest {
  sessionId: string;
  companyEntityId?: string;
  userPrompt: string;
  cancelledDomains?: readonly string[];
  activeDomainScope?: string;
}

/** What a request may carry of the chat's archive; nothing when the archive can't be read in time. */
export async function recallColdContext(request: ColdRecallRequest): Promise<ColdRecallResult> {
  const recalled = await runStepWithTimeout(() => recall(request), { timeoutMs: patienceMs });
  if (recalled.ok) return recalled.value;
  console.warn("[DaraVor Chat] the cold archive could not be read.", recalled.error ?? "No answer.");
  const gateDecision = { allowed: false, reason: "blocked_shared_keywords_only" } as const;
  return { capsuleIndexBlock: "", ephemeralRecallBlock: "", gateDecision };
}

async function recall({
  sessionId,
  companyEntityId,
  userPrompt,
  cancelledDomains = [],
  activeDomainScope,
}: ColdRecallRequest): Promise<ColdRecallResult> {
  const cancelledNow = extractCancelledDomains(userPrompt);
  const archive = getColdArchive();
  const { capsules } = await archive.getCapsules({ sessionId, companyEntityId });
  const capsuleIndexBlock = buildCapsuleIndexBlock(capsules, [...cancelledDomains, ...cancelledNow]);
  const gateDecision = evaluateRecallGate({ userPrompt, activeDomainScope, capsules });
  if (!gateDecision.allowed) return { capsuleIndexBlock, ephemeralRecallBlock: "", gateDecision };

  const { hits } = await searchChat({
    sessionId,
    companyEntityId,
    query: userPrompt,
    excludedDomains: cancelledNow,
    targetDomainHint: gateDecision.matchedArchivedDomain,
    limit: 5,
  });
  const withDocument = hits.find(({ message: { attachments = [] } }) => attachments.some(({ extractedText }) => extractedText))?.message;
  return { capsuleIndexBlock, ephemeralRecallBlock: buildColdRecallBlock(hits, gateDecision.reason, userPrompt), withDocument, gateDecision };
}

/** The answer to the tool "search_cold_history". */
export async function searchColdHistory({
  sessionId,
  companyEntityId,
  query,
  excludedDomains = [],
  limit = 5,
}: {
  sessionId: string;
  companyEntityId?: string;
  query: string;
  excludedDomains?: readonly string[];
  limit?: number;
}): Promise<string> {
  const excluded = [...excludedDomains, ...extractCancelledDomains(query)];
  const search = { sessionId, companyEntityId, query, excludedDomains: excluded, limit };
  const answer = await searchChat(search).catch(reasonOf);
  if (typeof answer === "string") return `❌ [COLD STORAGE SEARCH ("${query}")]: the archive could not be searched: ${answer}`;
  const { hits, capsules, totalColdCount } = answer;
  if (hits.length === 0 && capsules.length === 0) {
    return `[COLD STORAGE SEARCH ("${query}")]: 0 matching archived messages found (${totalColdCount} total messages in Cold Storage).`;
  }
  return [
    `[COLD STORAGE SEARCH RESULTS FOR "${query}" (${hits.length} hit(s) across ${totalColdCount} archived messages)]:`,
    buildColdRecallBlock(hits, "explicit_tool_call", query),
    buildCapsuleIndexBlock(capsules, excluded),
  ].filter(Boolean).join("\n\n");
}

/** What the owner has given with a file that he names, and that has left the chat since. */
export async function findArchivedFiles(sessionId: string, text: string): Promise<readonly ChatMessage[]> {
  if (!findSession(sessionId)?.coldMessageCount) return [];
  const found = await runStepWithTimeout(() => getColdArchive().findFiles({ sessionId, text }), { timeoutMs: patienceMs });
  return found.ok ? found.value : [];
}

/** Whether the chat holds anything that only a search brings back. */
export function isLongerThanRequests(sessionId: string): boolean {
  return messagesIn(sessionId).length > warmTail || (findSession(sessionId)?.coldMessageCount ?? 0) > 0;
}

/** A request carries only the end of a chat, so what stands before it is searched as well. */
async function searchChat({ excludedDomains = [], ...wanted }: ColdSearchRequest): ReturnType<ColdArchive["search"]> {
  // Who wants Booking left alone can still ask for "my booking with Ana".
  const request = { ...wanted, excludedDomains: excludedDomains.filter((scope) => !isScopeOfName(scope)) };
  const { hits, ...answer } = await getColdArchive().search(request);
  const messages = messagesIn(request.sessionId).slice(0, -warmTail);
  const found = new Set(hits.map(({ message }) => message.id));
  const warmHits = rankColdMessagesBm25({ messages, ...request }).filter(({ message }) => !found.has(message.id));
  const best = [...hits, ...warmHits].sort((one, other) => other.score - one.score);
  return { ...answer, hits: best.slice(0, countWanted(request)) };
}
