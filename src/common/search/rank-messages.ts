import { daysMeantIn } from "./days-meant.ts";
import { expandSearchTerm, tokenizeForSearch } from "./search-terms.ts";

/** What ranking reads of a message. */
export interface RankableMessage {
  role: string;
  content: string;
  timestamp: number;
  /** The site that the message is about, "" when none. */
  missionDomainScope?: string;
  companyEntityId?: string;
  executedActions?: string[];
  isRoutedReceipt?: boolean;
  isColdReceipt?: boolean;
}
export interface RankingRequest {
  /** Leaves out what belongs to another company. */
  companyEntityId?: string;
  excludedDomains?: readonly string[];
  targetDomainHint?: string;
  limit?: number;
}
export interface Ranked<Message> {
  message: Message;
  score: number;
}

const k1 = 1.5;
const b = 0.75;
/** A shorter message says little by itself. */
const fewestCharacters = 25;

/**
 * The messages that a query is about, best first, by BM25; those of a day that it names, such as "yesterday", without any
 * words in common. For a query without words, the newest that say something.
 */
export function rankMessages<Message extends RankableMessage>(
  messages: readonly Message[],
  query: string,
  request: RankingRequest,
): Ranked<Message>[] {
  const limit = countWanted(request);
  const candidates = messages.filter(canBeFound(request));
  const { spans: days, rest } = daysMeantIn(query);
  // "What does it cost today?" asks for nothing that was said this morning, nor does "this month" for all that was said since the first.
  const spans = days.filter(({ to }) => to <= Date.now());
  const terms = new Set(tokenizeForSearch(rest).flatMap(expandSearchTerm));
  if (terms.size === 0 && spans.length === 0) {
    const newest = candidates.filter(({ content }) => content.length >= fewestCharacters).slice(-limit);
    return newest.map((message, index) => ({ message, score: 1 + index / 10 })).reverse();
  }

  const documents = candidates.map((message) => ({ message, length: Math.max(tokensOf(message).length, 1), counts: countTerms(message, terms) }));
  const averageLength = documents.reduce((sum, { length }) => sum + length, 0) / documents.length;
  const holders = new Map<string, number>();
  for (const { counts } of documents) for (const term of counts.keys()) holders.set(term, (holders.get(term) ?? 0) + 1);

  const hint = request.targetDomainHint?.trim().toLowerCase();
  const isOfDay = ({ timestamp }: Message) => spans.some(({ from, to }) => timestamp >= from && timestamp < to);
  const isHit = (message: Message, words: number) => words > 0 || (message.content.length >= fewestCharacters && isOfDay(message));
  const hits = documents.filter(({ message, counts }) => isHit(message, counts.size)).map(({ message, length, counts }) => {
    // The day says as much as a word that stands nowhere else.
    let score = isOfDay(message) ? Math.log(1 + documents.length) : 0;
    for (const [term, tf] of counts) {
      const df = holders.get(term) ?? 0;
      const rarity = Math.log(1 + (documents.length - df + 0.5) / (df + 0.5));
      score += (rarity * tf * (k1 + 1)) / (tf + k1 * (1 - b + (b * length) / averageLength));
    }
    // What was found out says more than what was asked.
    if (message.role === "assistant" && /\b\d+\b|###/.test(message.content)) score *= 1.18;
    if (hint && domainOf(message) === hint) score *= 1.35;
    return { message, score };
  });
  return hits
    .sort((one, other) => other.score - one.score || other.message.timestamp - one.message.timestamp)
    .slice(0, limit);
}

export function countWanted({ limit }: RankingRequest): number {
  return Math.min(Math.max(limit || 5, 1), 8);
}

function canBeFound({ companyEntityId, excludedDomains = [] }: RankingRequest): (message: RankableMessage) => boolean {
  const excluded = excludedDomains.map((domain) => domain.toLowerCase()).filter(Boolean);
  return (message) => {
    if (!message.content.trim() || message.isRoutedReceipt || message.isColdReceipt) return false;
    if (companyEntityId && message.companyEntityId && message.companyEntityId !== companyEntityId) return false;
    if (excluded.length === 0) return true;
    const text = message.content.toLowerCase();
    return !excluded.some((domain) => domain === domainOf(message) || text.includes(domain));
  };
}

function domainOf(message: RankableMessage): string {
  return (message.missionDomainScope ?? "").toLowerCase();
}

const tokensOfMessages = new WeakMap<RankableMessage, string[]>();

function tokensOf(message: RankableMessage): string[] {
  const known = tokensOfMessages.get(message);
  if (known) return known;
  const tokens = tokenizeForSearch([message.missionDomainScope, message.content, ...(message.executedActions ?? [])].join(" "));
  tokensOfMessages.set(message, tokens);
  return tokens;
}

function countTerms(message: RankableMessage, terms: ReadonlySet<string>): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const token of tokensOf(message)) if (terms.has(token)) counts.set(token, (counts.get(token) ?? 0) + 1);
  return counts;
}
