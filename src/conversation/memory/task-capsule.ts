/*
 * Condenses archived messages into a capsule and renders capsules as text for the model. Goal,
 * mission and site each come from the first source that has one: the caller's override, then the
 * ledger and the messages, and last a fallback. Paths and amounts are picked by pattern from the
 * last export summary and the newest messages.
 */
import type { TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { fileName } from "#common/text/file-name.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { localDay } from "#common/text/local-day.ts";
import { oneLine } from "#common/text/one-line.ts";
import { inferDomainScope } from "../ledger/domain-scope.ts";
import type { MissionLedger } from "../ledger/ledger-record.ts";
import { getMissionLedger } from "../ledger/mission-ledger.ts";
import type { ChatMessage } from "../session/chat-types.ts";

export interface CapsuleSource {
  sessionId: string;
  messages: readonly ChatMessage[];
  ledger?: MissionLedger;
  overrideMissionId?: string;
  overrideGoalSummary?: string;
  overrideDomainScope?: string;
  finalSummaryText?: string;
}

const filePath =
  /(?<![a-z])[a-z]:[\\/][^\s"'`“”‘’<>|]*|[\w./-]+\.(?:jsonl?|csv|md|tsx?|pdf|xlsx)(?!\w)/gi;
const countOrAmount =
  /\b\d[\d,]*\s+(?:client|customer|invoice|quote|job|visit|assessment|payment|record|row|video|file)s?\b|\$\d[\d,]*(?:\.\d{2})?/gi;
/**
 * The closing tag must repeat the name of the opening one, so a tag that is never closed stays in
 * the text.
 */
const studioTag = /<(vyra_\w*)\b[^<>]*>[\s\S]*?<\/\1>/gi;

/** Says in a few lines what archived messages were about, what came of them and how they ended. */
export function buildTaskCapsule({ sessionId, messages, ...source }: CapsuleSource): TaskCapsule {
  const ledger = source.ledger ?? getMissionLedger(sessionId);
  const used = messages.filter((message) => !message.isColdReceipt && message.content.trim());
  // An empty string falls through to the next source as well, which ?? would not allow.
  const goal = source.overrideGoalSummary || ledger.goalSummary || used.find(({ role }) => role === "user")?.content;
  const goalSummary = firstCharacters(oneLine(goal || "Completed task"), 120);
  // Eight messages of 600 characters each limit what the patterns have to search to about 4,800
  // characters.
  const recentText = used.slice(-8).map(({ content }) => firstCharacters(content, 600)).join("\n");
  const evidence = `${ledger.lastVerifiedExportSummary ?? ""}\n${recentText}`;
  const ending =
    source.finalSummaryText
    || used.findLast(({ role }) => role === "assistant")?.content
    || ledger.lastVerifiedExportSummary
    || goalSummary;
  const verified = (ledger.missionChecklist ?? [])
    .filter(({ status, verifiedDetail }) => status === "verified" && verifiedDetail)
    .map(({ verifiedDetail = "" }) => firstCharacters(verifiedDetail, 80));
  const now = Date.now();
  // What the ledger knows goes first in both lists, so it survives the cut to four. Verified
  // details take at most three places: with five of them and one "$40" in the text, three details
  // and the "$40" are kept.
  return {
    missionId: source.overrideMissionId || used.find(({ missionId }) => missionId)?.missionId || ledger.missionId || `msn_${now}`,
    sessionId,
    goalSummary,
    domainScope:
      source.overrideDomainScope
      || used.find(({ missionDomainScope }) => missionDomainScope)?.missionDomainScope
      || ledger.missionDomainScope
      || inferDomainScope(`${goalSummary}\n${recentText}`),
    artifactPaths: firstFour(
      ...Object.values(ledger.auditedFiles).map((file) => file.filePath),
      ...(evidence.match(filePath) ?? []).filter((path) => path.length <= 120),
    ),
    keyFacts: firstFour(...[...new Set(verified)].slice(0, 3), ...(evidence.match(countOrAmount) ?? []).map(oneLine)),
    finalSummarySnippet: firstCharacters(oneLine(withoutStudioTags(ending).replace(/[#>*`]/g, "")), 190),
    messageCount: used.length,
    archivedAt: now,
  };
}

/**
 * Duplicates go before the cut, so a repeated text takes up no place: a, a, b, c, d keeps all
 * four.
 */
function firstFour(...texts: string[]): string[] {
  return [...new Set(texts)].slice(0, 4);
}

/** A capsule for the model, in two lines. */
export function formatCapsuleLine(capsule: TaskCapsule): string {
  const day = localDay(capsule.archivedAt || Date.now());
  const goal = firstCharacters(capsule.goalSummary, 72);
  const facts = capsule.keyFacts.slice(0, 2).join("; ");
  const files = capsule.artifactPaths.map(fileName).join(", ");
  return (
    `• [${capsule.missionId} | ${capsule.domainScope || "general"} | ${day}]: "${goal}" (${capsule.messageCount} cold msgs)\n`
    + `  Outcome: ${firstCharacters(capsule.finalSummarySnippet, 95)}`
    + (facts && ` | Facts: ${facts}`)
    + (files && ` | Files: ${files}`)
  );
}

/**
 * Removes what stands between the tags too, not just the tags.
 */
export function withoutStudioTags(text: string): string {
  return text.replace(studioTag, "");
}
