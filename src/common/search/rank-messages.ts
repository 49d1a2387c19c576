import { tokenizeForSearch } from "./search-terms.ts";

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

/**
 * The messages that the terms are about, best first, by BM25. Of each group of terms the one that
 * says most counts. Without terms, the newest messages that say something.
 */
export function rankMessages<Message extends RankableMessage>(
  messages: readonly Message[],
  termGroups: readonly (readonly string[])[],
  request: RankingRequest,
): Ranked<Message>[] {
  const limit = Math.min(Math.max(request.limit || 5, 1), 8);
  const candidates = messages.filter(canBeFound(request));
  if (termGroups.length === 0) {
    const newest = candidates.filter(({ content }) => content.length >= 25).slice(-limit);
    return newest.map((message, index) => ({ message, score: 1 + index / 10 })).reverse();
  }

  const documents = candidates.map(termsOf);
  const groups = termGroups.map((terms) => terms.flatMap((term) => termNumbers.get(term) ?? []));
  const isWanted = new Uint8Array(termNumbers.size);
  for (const term of groups.flat()) isWanted[term] = 1;
  const frequencies = documents.map((terms) => countWanted(terms, isWanted));
  const averageLength = Math.max(documents.reduce((sum, { length }) => sum + length, 0) / documents.length, 1);
  const holders = new Map<number, number>();
  for (const counts of frequencies) for (const term of counts.keys()) holders.set(term, (holders.get(term) ?? 0) + 1);

  const hint = request.targetDomainHint?.trim().toLowerCase();
  const hits = candidates.map((message, index) => {
    const counts = frequencies[index] ?? none;
    if (counts.size === 0) return { message, score: 0 };
    const length = Math.max(documents[index]?.length ?? 0, 1);
    const weightOf = (term: number) => {
      const tf = counts.get(term) ?? 0;
      const df = holders.get(term) ?? 0;
      const rarity = Math.log(1 + (documents.length - df + 0.5) / (df + 0.5));
      return (rarity * tf * (k1 + 1)) / (tf + k1 * (1 - b + (b * length) / averageLength));
    };
    let score = groups.reduce((sum, terms) => sum + Math.max(0, ...terms.map(weightOf)), 0);
    // What was found out says more than what was asked.
    if (message.role === "assistant" && /\b\d+\b|###/.test(message.content)) score *= 1.18;
    if (hint && domainOf(message) === hint) score *= 1.35;
    return { message, score };
  });
  return hits
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score || other.message.timestamp - one.message.timestamp)
    .slice(0, limit);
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

/** A number for each term, so that the texts of a long archive stay in memory as small arrays. */
const termNumbers = new Map<string, number>();
const termsOfMessages = new WeakMap<RankableMessage, Uint32Array>();

function termsOf(message: RankableMessage): Uint32Array {
  const known = termsOfMessages.get(message);
  if (known) return known;
  const text = [message.missionDomainScope, message.content, ...(message.executedActions ?? [])].join(" ");
  const terms = Uint32Array.from(tokenizeForSearch(text), (term) => {
    const number = termNumbers.get(term) ?? termNumbers.size;
    termNumbers.set(term, number);
    return number;
  });
  termsOfMessages.set(message, terms);
  return terms;
}

const none: ReadonlyMap<number, number> = new Map();

function countWanted(terms: Uint32Array, isWanted: Uint8Array): ReadonlyMap<number, number> {
  let counts: Map<number, number> | undefined;
  for (const term of terms) {
    if (!isWanted[term]) continue;
    counts ??= new Map();
    counts.set(term, (counts.get(term) ?? 0) + 1);
  }
  return counts ?? none;
}
