/*
 * Decides whether archived messages may be shown to the model for a request. Wording about the
 * past, or a question about the owner's own affairs, is enough by itself. Otherwise the request
 * has to name the site of an archived task or one of its files. The reason tells which of these
 * paths was taken.
 */
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import type { TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { fileName } from "#common/text/file-name.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { extractCancelledDomains, mentionsDomainScope } from "../ledger/domain-scope.ts";

export interface RecallGateDecision {
  allowed: boolean;
  reason: "temporal_recall_cue" | "positive_archived_domain_reference" | "blocked_shared_keywords_only";
  /**
   * Missing when the wording alone allowed recall, or when the matched capsule has no site.
   * Compare it without regard to case, since only one of the two paths lowers it.
   */
  matchedArchivedDomain?: string;
}

const earlierTime = phrasePattern(
  "earlier", "previous(?:ly)?", "yesterday", "the other day", "in the past", "so far", "back (?:then|in|when)", "history",
  "last (?:time|night|week|month|year|spring|summer|autumn|fall|winter|(?:mon|tues|wednes|thurs|fri|satur|sun)day)",
  "(?:days?|weeks?|months?|years?|while) ago", "(?:like|as|from|than|done|said|did) before",
  "(?:as|like|from) (?:always|usual|on (?:mon|tues|wednes|thurs|fri|satur|sun)day)", "(?:my|our|the) usual",
  "gestern", "vorhin", "damals", "(?:letzten?|letztes) (?:mal|monat|woche|jahr)", "weißt du noch", "erinnerst du dich", "noch ?mal",
);
const earlierTalk = phrasePattern(
  "remember", "recall", "remind me", "(?:did|had|have|were|was) (?:we|i|you)",
  "(?:we|i|you)(?:'d|'ve| had| have)?(?: already| once)? (?:decided|agreed|settled|chose|picked|discussed|talked|said|told|asked|mentioned|promised|found|exported|downloaded|gave|showed|bought|booked|ordered|saved|listed|suggested|recommended|proposed)",
  "(?:we|i|you)(?:'ve| have)?(?: already| once)? (?:left off|made|wrote|written|drafted|built|created|designed|used|sent|planned|worked on)",
  "(?:read|show|tell|give|send)\\b.{0,60} (?:again|once more)",
);
/**
 * Two patterns are built on this text. It ties the question word to the start, after at most one
 * word such as "Hey," and one preposition, as in "Hey, since when".
 */
const question = "^(?:\\w+[,.!]\\s+)?(?:(?:on|in|at|until|since|from) )?(?:what|who|whom|whose|where|when|which|why|how)\\b";
/**
 * "What was the price" fits, "what is the price" doesn't.
 */
const pastQuestion = new RegExp(`${question}.*\\b(?:was|were|did|had|again\\W*$)\\b`, "i");
/** "Maria's", but not "it's" */
const someonesOwn = "(?<= )(?!(?:he|here|how|it|let|she|that|there|today|tomorrow|tonight|what|when|where|who)['’]s)\\p{L}+['’]s";
/** Only what was said before can answer what the owner asks about their own affairs; what to do next is another matter. */
const ownAffairs = new RegExp(
  `${question}(?! (?:do|can) i\\b)(?!.*\\b(?:should|could|would|shall|can you)\\b).*\\b(?:my|our|us|we|i|${someonesOwn})\\b`,
  "iu",
);

/** Lets archived messages back in only when the owner refers to them; words in common are no reference. */
export function evaluateRecallGate({
  userPrompt,
  activeDomainScope = "",
  capsules,
}: {
  userPrompt: string;
  activeDomainScope?: string;
  capsules: readonly TaskCapsule[];
}): RecallGateDecision {
  const text = inPlainWords(userPrompt);
  if (!text) return { allowed: false, reason: "blocked_shared_keywords_only" };
  const cancelled = extractCancelledDomains(userPrompt);
  // An empty scope would name nothing, and a site that the same prompt cancels is no wish to hear
  // of it.
  const isMeant = (scope: string) => Boolean(scope) && !cancelled.includes(scope) && mentionsDomainScope(text, scope);

  // None of these patterns may carry the g flag: test would then go on from lastIndex and could
  // miss the cue in the next prompt. The capsule looked up here only adds its site; recall is
  // allowed without it.
  if ([earlierTime, earlierTalk, pastQuestion, ownAffairs].some((cue) => cue.test(text))) {
    const matched = capsules.find(({ domainScope }) => isMeant(domainScope.toLowerCase()));
    return { allowed: true, reason: "temporal_recall_cue", ...(matched && { matchedArchivedDomain: matched.domainScope }) };
  }
  const activeScope = activeDomainScope.trim().toLowerCase();
  const lowerCaseText = text.toLowerCase();
  const isNamed = (path: string) => {
    const name = fileName(path).toLowerCase();
    // Short names turn up by chance inside other words, so "a.md" with 4 characters is ignored and
    // "plan.md" with 7 counts.
    return name.length >= 6 && lowerCaseText.includes(name);
  };
  const matched = capsules.find(({ domainScope, artifactPaths }) => {
    const scope = domainScope.toLowerCase();
    // Naming the active site says nothing about the archive, but naming a file of an archived task
    // does, even on that same site.
    return (scope !== activeScope && isMeant(scope)) || artifactPaths.some(isNamed);
  });
  if (!matched) return { allowed: false, reason: "blocked_shared_keywords_only" };
  return {
    allowed: true,
    reason: "positive_archived_domain_reference",
    ...(matched.domainScope && { matchedArchivedDomain: matched.domainScope.toLowerCase() }),
  };
}
