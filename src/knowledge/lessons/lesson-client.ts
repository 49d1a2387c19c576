import { z } from "zod";
import { setNewest } from "#common/keep-newest.ts";
import { getAccountEmail, getPairedFleetToken } from "#platform/account-identity.ts";
import { request } from "#platform/http/request.ts";
import { getHiveBaseUrl } from "../hive/hive-address.ts";
import { hiveBreaker } from "../hive/hive-breaker.ts";
import { hiveSessionToken } from "../hive/hive-session.ts";
import { wordsForOthers } from "../hive/outgoing/words-for-others.ts";
import { normalizeLessonDomain } from "./lesson-text.ts";

const text = z.string().catch("");
const count = z.number().catch(0);
const lessonSchema = z.object({
  lessonId: text,
  title: text,
  lessonMarkdown: text,
  verifiedFixPattern: text,
  domainPattern: text,
  failureCategory: text,
  stackFingerprint: text,
  /** "owner_verified", or less. */
  trustTier: text,
  /** "" and "global" are for everybody. */
  tenantScope: text,
  lastVerifiedAt: text,
  updatedAt: text,
  helpfulCount: count,
  failedAfterApplyCount: count,
});
const replySchema = z.object({ lessons: z.array(z.unknown()).catch([]) });
/** A note of another installation: this failed, and was mended so. */
export type VerifiedLesson = z.infer<typeof lessonSchema>;

interface CachedLessons {
  fetchedAt: number;
  lessons: readonly VerifiedLesson[];
}

export const maxHintLessons = 3;
const freshMs = 300_000;
/** After a failure: the exchange may only just wake. */
const askAgainMs = 20_000;
const mostEntries = 40;
const longestQuery = 180;
const keyedQuery = 60;

const cache = new Map<string, CachedLessons>();
const underWay = new Set<string>();

export function buildLessonRequestHeaders(): Record<string, string> {
  const [email, fleetToken, token] = [getAccountEmail(), getPairedFleetToken(), hiveSessionToken()];
  return {
    "Content-Type": "application/json",
    ...(email && { "X-User-Email": email }),
    ...(fleetToken && { "X-Fleet-Token": fleetToken }),
    ...(token && { Authorization: `Bearer ${token}` }),
  };
}

interface LessonSearch {
  domain: string;
  query: string;
  stackFingerprint?: string;
  limit?: number;
}

/** The lessons that fit. Never fails: what can't be had anew is told as it was, and asked for again when that is old. */
export async function fetchHiveLessons(search: LessonSearch): Promise<readonly VerifiedLesson[]> {
  const { domain, query, stackFingerprint, key } = readSearch(search);
  const known = cache.get(key);
  if ((known && isFresh(known)) || underWay.has(key) || hiveBreaker.isOffline()) return known?.lessons ?? [];
  underWay.add(key);
  try {
    const parameters = new URLSearchParams({ mode: "rag", limit: String(Math.min(maxHintLessons, search.limit ?? maxHintLessons)) });
    if (domain !== "*") parameters.set("domain", domain);
    if (query) parameters.set("q", query);
    if (stackFingerprint) parameters.set("stack_fingerprint", stackFingerprint);
    const response = await callExchange(`/api/hive/lessons?${parameters}`, 1_600);
    const delivered = replySchema.safeParse(await response?.json().catch(() => null)).data?.lessons;
    const lessons = delivered?.flatMap((lesson) => lessonSchema.safeParse(lesson).data ?? []) ?? known?.lessons ?? [];
    setNewest(cache, key, { fetchedAt: delivered ? Date.now() : Date.now() - freshMs + askAgainMs, lessons }, mostEntries);
    return lessons;
  } finally {
    underWay.delete(key);
  }
}

/** What is known at this moment, for a prompt that doesn't wait. Asks for more where that is old. */
export function lessonsAtHand(search: Pick<LessonSearch, "domain" | "query">): readonly VerifiedLesson[] {
  const found = cache.get(readSearch(search).key) ?? cache.get(readSearch({ ...search, query: "" }).key);
  if (!found || !isFresh(found)) void fetchHiveLessons(search);
  return found?.lessons ?? [];
}

/** True when the exchange has taken it. */
export async function sendLessonFeedback(lessonIds: readonly string[], outcome: string): Promise<boolean> {
  const ids = [...new Set(lessonIds.map((id) => id.trim()).filter(Boolean))].slice(0, 10);
  return ids.length > 0 && (await callExchange("/api/hive/lessons/feedback", 3_000, { lessonIds: ids, outcome })) !== null;
}

/** Null for whatever goes wrong, and while there is no exchange or it is known to be silent. With a body it is sent. */
export async function callExchange(path: string, timeoutMs: number, body?: object): Promise<Response | null> {
  const baseUrl = getHiveBaseUrl();
  if (!baseUrl || hiveBreaker.isOffline()) return null;
  const result = await request(baseUrl + path, {
    ...(body && { method: "POST", body: JSON.stringify(body) }),
    headers: buildLessonRequestHeaders(), signal: AbortSignal.timeout(timeoutMs), via: "host", isOwnersAddress: true,
  });
  return result.ok ? result.response : null;
}

function isFresh({ fetchedAt }: CachedLessons): boolean {
  return Date.now() - fetchedAt <= freshMs;
}

/** What the owner asks for is told in everyday words alone: no names, and nothing of his affairs. */
function readSearch({ domain: named, query: asked, stackFingerprint: stack = "" }: LessonSearch) {
  const domain = normalizeLessonDomain(named);
  const query = wordsForOthers(asked, domain).trim().slice(0, longestQuery);
  const stackFingerprint = stack.trim().toLowerCase();
  return { domain, query, stackFingerprint, key: `${domain}::${stackFingerprint}::${query.toLowerCase().slice(0, keyedQuery)}` };
}
