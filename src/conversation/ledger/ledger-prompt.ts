/*
 * Turns a session's ledger into the tagged text block that the model reads. One function reads the
 * ledger once and hands it to a helper for each section; a helper returns its lines, or an empty
 * array when it has nothing to tell, so that a silent section leaves no gap. What the request
 * already says, and what concerns sites that were called off, is left out here while the ledger
 * itself stays unchanged. The scope lock and the wording of plan mode come from stores of their
 * own, not from the ledger.
 */
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { intuitDomain, jobberDomain } from "#common/services/business-sites.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { chosenExecutionMode } from "../limits/execution-mode.ts";
import { getTaskAtWork } from "../limits/task-facts.ts";
import { getActiveScopeLock } from "../limits/url-scope-lock.ts";
import { isScopeOfName, mentionsDomainScope } from "./domain-scope.ts";
import { isUsualStep } from "./checklist-seeds.ts";
import type { MissionChecklistItem, MissionLedger } from "./ledger-record.ts";
import { itemMentions } from "./mission-checklist.ts";
import { getMissionLedger } from "./mission-ledger.ts";

export interface LedgerPromptHints {
  /**
   * Together with userHint and the goal it decides whether the watched videos are listed.
   */
  currentUrl?: string;
  /** The prompt that the request answers. */
  userHint?: string;
  /** What the owner wrote last, as the request holds it: a goal that begins so needn't be told again, nor steps that only say to reach it. */
  newestWords?: string;
  /** What the request says of a plan: its steps are the mission's as well, and once is enough. */
  toldOfPlan?: string;
}

/** The ledger as the model reads it with every request. */
export function buildPinnedLedgerBlock(sessionId?: string, hints: LedgerPromptHints = {}): string {
  const ledger = getMissionLedger(sessionId);
  return [
    "<pinned_task_ledger>",
    `EXECUTION_MODE: ${ledger.mode === "plan" ? `🧭 PLAN MODE (HARD READ-ONLY — mutating/coding tools physically blocked ${endOfPlanMode()})` : "⚡ ACT MODE"}`,
    ...scopeLockLine(ledger),
    ...goalLines(ledger, hints),
    ...watchedVideoLines(ledger, hints),
    ...auditedFilesLine(ledger),
    ...checklistLines(ledger, hints),
    ...exportLine(ledger),
    "</pinned_task_ledger>",
  ].join("\n");
}

/** Where his words hold one task to planning, the button goes with that task. */
function endOfPlanMode(): string {
  // ledger.mode reads "plan" in either case, so the difference has to come from these two stores.
  const isChosen = chosenExecutionMode.getState() === "plan" || getTaskAtWork()?.isSentInPlanMode;
  return isChosen ? "until user clicks [⚡ Proceed & Execute]" : "for this task: the user wants nothing changed yet, until he writes that he does";
}

function scopeLockLine({ sessionId }: MissionLedger): string[] {
  const lock = getActiveScopeLock(sessionId);
  if (!lock?.enabled) return [];
  const companions = lock.allowCompanionVideoRoutes ? " (+ Companion Reels/Videos allowed)" : "";
  return [`BROWSER_SCOPE_LOCK: 🔒 ${lock.label}${companions} — out-of-scope domains/routes are blocked`];
}

function goalLines(ledger: MissionLedger, { newestWords = "" }: LedgerPromptHints): string[] {
  const { goalSummary, missionId, missionStatus = "active", cancelledDomains, hardConstraints } = ledger;
  const lines: string[] = [];
  // The goal must stand word for word at the start of the newest message. "Export the invoices" is
  // left out when that message reads "Export the invoices and quotes", but told when it reads "Now
  // export the invoices".
  if (goalSummary && !newestWords.trim().startsWith(goalSummary)) {
    const mission = missionId ? ` [missionId=${missionId}, status=${missionStatus}]` : "";
    lines.push(`PRIMARY_GOAL${mission}: ${goalSummary}`);
  }
  // Of what only has a name, nobody knows whether it is a site at all. A step that opens one so called is refused.
  const offLimits = cancelledDomains.filter((scope) => !isScopeOfName(scope));
  if (offLimits.length > 0) {
    lines.push(
      `CANCELLED_DOMAINS_OFF_LIMITS: ${offLimits.join(", ")} (User explicitly stopped/cancelled these — NEVER open, log into, or run tools for them unless the user explicitly asks to resume!)`,
    );
  }
  // "Put it in the header" ends the planning, though no rule knows all such words.
  if (hardConstraints.length > 0) lines.push(`SESSION_CONSTRAINTS: ${hardConstraints.join(" | ")} (said earlier: what he wants in his newest message goes first)`);
  return lines;
}

const mostVideos = 18;
const mostItems = 7;
const videoTalk = phrasePattern(
  "(?:facebook|messenger|instagram|youtube|tiktok)\\.com", "youtu\\.be", "fb\\.watch",
  "reels?", "messenger", "watched videos?", "watch all the videos",
);

function watchedVideoLines(
  { watchedVideos, goalSummary }: MissionLedger,
  { currentUrl = "", userHint = "" }: LedgerPromptHints,
): string[] {
  // toSorted copies, so the ledger keeps its own order, and videos with equal times stay in the
  // order of the record.
  const videos = Object.values(watchedVideos).toSorted((one, other) => one.watchedAt - other.watchedAt);
  // The pattern looks at the whole address, so a match in the path or the query counts as well.
  const isOnAccounting = [jobberDomain, intuitDomain].includes(extractRegistrableDomain(currentUrl))
    || /quickbooks|lindbrook/i.test(currentUrl);
  if (videos.length === 0 || isOnAccounting || !videoTalk.test(`${currentUrl} ${userHint} ${goalSummary}`)) return [];
  // With 19 videos this is 1: the first is merely counted, and the list runs from #2 to #19.
  const earlier = Math.max(0, videos.length - mostVideos);
  return [
    `WATCHED_VIDEOS_COUNT: ${videos.length} unique video(s) completed (DO NOT re-watch these):`,
    ...(earlier > 0 ? [`  ...(${earlier} earlier videos also recorded in ledger)`] : []),
    ...videos.slice(earlier).map(({ canonicalKey, title, topicSummary }, index) =>
      `  #${earlier + index + 1} [${canonicalKey}] "${title}" — ${firstCharacters(topicSummary, 120)}`,
    ),
  ];
}

function auditedFilesLine({ auditedFiles }: MissionLedger): string[] {
  const files = Object.values(auditedFiles).toSorted((one, other) => one.auditedAt - other.auditedAt);
  if (files.length === 0) return [];
  // The number counts all the files, while the paths are the ten latest, with the newest at the
  // end.
  return [`AUDITED_FILES (${files.length}): ${files.slice(-10).map((file) => file.filePath).join(", ")}`];
}

function checklistLines({ missionStatus, missionChecklist = [], cancelledDomains }: MissionLedger, { toldOfPlan = "", newestWords }: LedgerPromptHints): string[] {
  // Steps about sites that were called off go first, so that neither the totals nor the warning
  // count them.
  const items = missionChecklist.filter((item) => !itemMentions(item, cancelledDomains));
  // This filter runs after the window is cut, so steps that the request already tells shorten the
  // list and no later ones move up. A general step goes when the plan's text holds its label, a
  // usual step as soon as there are newest words.
  const untold = itemsAtWork(items).filter((item) =>
    (item.category !== "general" || !toldOfPlan.includes(item.label)) && !(newestWords && isUsualStep(item)));
  if (missionStatus !== "active" || untold.length === 0) return [];
  // Counted over all remaining steps, not just those shown: a list of seven can stand under "9/20
  // verified".
  const verified = items.filter((item) => item.status === "verified").length;
  const warning = items.some((item) => item.category === "data_harvest")
    ? " — DO NOT call finish_task while any data_harvest step is [ ]"
    : "";
  return [`MISSION_CHECKLIST (${verified}/${items.length} verified${warning}):`, ...untold.map(checklistLine)];
}

/** The first ones, until the work has got further than that. */
function itemsAtWork(items: readonly MissionChecklistItem[]): readonly MissionChecklistItem[] {
  // The window starts one step before the first open one, but early enough to be full. Of 20 steps
  // with the first open at 9, it shows 8 to 14; with the first open at 18, it shows 13 to 19. When
  // all are verified, open is -1 and the window falls back to the start, as it does for a list
  // shorter than seven.
  const open = items.findIndex(({ status }) => status !== "verified");
  const start = Math.max(0, Math.min(open - 1, items.length - mostItems));
  return items.slice(start, start + mostItems);
}

/**
 * Needs a mark for each status in the item's schema. "[ ]" is also what the warning about
 * finish_task refers to, so the two must change together.
 */
const marks = { verified: "[x]", in_progress: "[>]", pending: "[ ]" };

function checklistLine(item: MissionChecklistItem): string {
  const { dateRangeStart: start, dateRangeEnd: end } = item;
  // A window needs both ends. A harvest "since 2024" has no end date, so its line shows no dates.
  const dates = start && end ? ` (Window: ${start}..${end})` : "";
  // The proof takes the place of the rule, so a step shows one or the other.
  const proof = item.verifiedDetail ? ` -> ${item.verifiedDetail}` : ` [Rule: ${item.completenessRule}]`;
  return `  ${marks[item.status]} ${item.label}${dates}${proof}`;
}

function exportLine({ lastVerifiedExportSummary: summary, missionDomainScope, cancelledDomains }: MissionLedger): string[] {
  // A mission without a scope accepts any summary; otherwise the summary must speak of the
  // mission's own site, or it stays untold.
  const isOfMission = !missionDomainScope || mentionsDomainScope(summary ?? "", missionDomainScope);
  const isCalledOff = cancelledDomains.some((scope) => mentionsDomainScope(summary ?? "", scope));
  return summary && isOfMission && !isCalledOff ? [`VERIFIED_SESSION_EXPORT: ${summary}`] : [];
}
