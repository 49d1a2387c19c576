/*
 * Reads the checkboxes of Markdown plans into a flat list of items linked to their parents, and
 * answers from it what is left and which box may be ticked. Both the progress summary and the
 * ticking start from parsePlanCheckboxes, which takes titles and numbers from
 * splitChecklistLineTitle. Ticking then compares tags and words of each tracked item with the
 * target and refuses when a better fit can't be ticked. No state is kept between calls: the new
 * Markdown is returned, and a line index holds only for the text it was read from.
 */
import { isChecklistOfSigns, withWholeBox } from "#common/plans/whole-box.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";

type PlanSource = "master_plan" | "workspace_plan";

interface ChecklistLineTitle {
  title: string;
  /** What follows the title. */
  rest: string;
  phaseNumber: number | null;
  /** "Milestone 4", "M4b"; "" for none. */
  milestoneId: string;
  /** A phase, milestone, step or the like. */
  isTrackedHeading: boolean;
}

export interface PlanCheckboxItem extends Omit<ChecklistLineTitle, "rest" | "isTrackedHeading"> {
  lineIndex: number;
  /**
   * Counted in blanks, with a tab as four.
   */
  indent: number;
  /** 0 at the top. */
  depth: number;
  /**
   * An index into the item's own plan. Both plans count from 0, so it means something only
   * together with source.
   */
  parentLineIndex: number | null;
  status: "done" | "in_progress" | "pending";
  rawLine: string;
  /**
   * Title and rest joined by a colon, whatever stood between them: "Phase 2 — Selling" becomes
   * "Phase 2: Selling".
   */
  fullRequirementLine: string;
  /** Never ticked by the director, and no work that remains. */
  isDeferredOrPaused: boolean;
  /**
   * Passed down from a tracked parent, or from the headings above for an item at the top.
   * Untracked items of the master plan don't count as progress and are never ticked.
   */
  isTrackedPhaseOrMilestone: boolean;
  hasChildItems: boolean;
  /** Something below it is still to be done: the work lies there. */
  hasActionableUnfinishedChildren: boolean;
  source: PlanSource;
}

interface WorkspacePlanRef {
  markdown?: string | undefined;
  status?: string | undefined;
  title?: string | undefined;
  planId?: string | undefined;
  version?: number | undefined;
}

interface RemainingPlanItem extends Pick<PlanCheckboxItem, "phaseNumber" | "status" | "depth" | "source" | "fullRequirementLine"> {
  phaseTitle: string;
  milestoneId?: string;
  parentTitle?: string;
}

interface Plans {
  masterPlanMarkdown: string;
  activeWorkspacePlan?: WorkspacePlanRef | undefined;
}

export interface PlanProgressSummary {
  allPhasesComplete: boolean;
  /** The plan stops until the owner has looked at it. */
  hasPausedOrReviewBeforeLiveGate: boolean;
  remainingPhases: RemainingPlanItem[];
  completedPhaseTitles: string[];
  deferredOrPausedTitles: string[];
  allItems: PlanCheckboxItem[];
}

type SkippedReason =
  | "empty_markdown" | "missing_explicit_target" | "no_matching_actionable_milestone"
  | "target_is_deferred_or_paused" | "parent_has_unfinished_children";

export interface MilestoneTickResult {
  updatedMarkdown: string;
  /** "" when nothing was ticked. */
  markedPhaseTitle: string;
  /** -1 when nothing was ticked. */
  markedLineIndex: number;
  skippedReason?: SkippedReason;
}

/** An item that is overlooked counts as done when the plan is judged, so numbered ones and "[]" are items, too. */
const checkboxLine = /^([ \t]*)(?:[-*+]|\d+[.)])\s+\[([ x~/-]?)\](?:\s+(.*))?$/i;
/**
 * Its first group keeps indent and list marker, so a tick replaces just the box. A box that is
 * already ticked doesn't match.
 */
const openBox = /^(\s*(?:[-*+]|\d+[.)])\s+)\[[ ~/-]?\]/;
const headingLine = /^#{1,6}\s/;
/** Most plans give each phase a heading, and the studio's own has one for all milestones. */
const planSection = /\b(?:milestones|phase[ds]|(?:phase|milestone|step|stage|sprint|track)\s+\d|m\d)/i;
/**
 * Anchored at the start, so a title that only mentions a phase later isn't one by this test. A
 * bare "M4" counts here, though it yields no milestoneId.
 */
const trackedHeading = /^(?:(?:phase|milestone|step|stage|sprint|track)\s+\d|m\d+(?![a-z0-9]))/i;
/**
 * The short form needs a letter or a dash with digits after the number: "M4b" is an id, "M4"
 * isn't.
 */
const milestoneIdForm = /\b(?:milestone\s+\d+(?:\.\d+)*[a-z0-9-]*|m\d+(?:\.\d+)*(?:[a-z]+(?:-[a-z0-9]+)?|-\d+)\b|phase\s+\d+(?:\.\d+)*[a-z0-9-]*)/i;
/**
 * The lookahead keeps a number from being cut short. This form and the next carry the g flag for
 * matchAll, which works on a copy, so no position is left over between calls.
 */
const milestoneForm = /\b(?:milestone\s+|m)(\d+(?:\.\d+)*(?:[a-z]+(?:-[a-z0-9]+)?|-\d+)?)(?![a-z0-9])/gi;
const phaseForm = /\bphase\s+(\d+(?:\.\d+)*[a-z0-9-]*)/gi;

const deferringWords = ["deferred", "post(?:-| )?traction", "out of scope"];
const pausingWords = ["paused", "review before live", "owner morning sign(?:-| )?off", "awaiting owner"];
/**
 * Deferral passes down to everything below a heading or parent, whereas a pause holds only for the
 * line that says so.
 */
const deferredParent = phrasePattern(...deferringWords);
const pausedForOwner = phrasePattern(...pausingWords);
const deferredOrPaused = phrasePattern(...deferringWords, ...pausingWords);

/**
 * A workspace plan with one of these statuses adds no items at all, not even done ones.
 */
const closedPlan = /^(?:completed|archived|cancelled|rejected)$/i;
const stopWords = new Set([
  "phase", "milestone", "verified", "passed", "complete", "completed", "fix", "ready", "code", "and", "the", "for", "with", "on",
]);
const cutNote = "\n...[compact excerpt cap]";

export function splitChecklistLineTitle(lineText: string): ChecklistLineTitle {
  const text = lineText.trim();
  const { piece, rest } = splitTitle(text);
  // When nothing is left after marks and colons are removed, the start of the raw text serves, so
  // a line with text has a title.
  const title = piece.replace(/[*`]/g, "").trim().replace(/:+$/, "").trim() || text.slice(0, 120);
  // Takes the whole number only: "Phase 2.1" gives 2 here, while its id stays "Phase 2.1".
  const phase = /\bphase\s+(\d+)/i.exec(title);
  const milestoneId = milestoneIdForm.exec(title)?.[0].replace(/\s+/g, " ") ?? "";
  return {
    title, rest, milestoneId,
    phaseNumber: phase ? Number(phase[1]) : null,
    isTrackedHeading: milestoneId !== "" || trackedHeading.test(title),
  };
}

function splitTitle(text: string): { piece: string; rest: string } {
  // A bold beginning is the title, even where it has dashes or colons within it.
  const bold = /^\*\*([^*]+)\*\*\s*:?\s*/.exec(text);
  if (bold) return { piece: bold[1] ?? "", rest: text.slice(bold[0].length).trim() };
  // A dash splits only with blanks on both sides, so "4b-live" stays whole. A text that begins
  // with a colon isn't split, as its title would be empty.
  const end = text.search(/\s[-–—]\s|:\s/);
  const piece = end > 0 ? text.slice(0, end) : text;
  return { piece, rest: text.slice(piece.length).replace(/^[\s:–—-]+/, "").trim() };
}

/** "milestone:4b-live", "milestone_base:4b" and "phase:2", by which two titles mean the same. */
export function extractMilestoneTags(text: string): string[] {
  const tags = new Set<string>();
  for (const [, written = ""] of text.matchAll(milestoneForm)) {
    const value = written.toLowerCase();
    // "4b-live" and "4b-code" both have the base "4b", by which they can still be matched when the
    // full values differ.
    const base = value.replace(/-(?:code|infra|live)$/, "");
    tags.add(`milestone:${value}`);
    if (base && base !== value) tags.add(`milestone_base:${base}`);
  }
  // Added after all milestones, wherever the phase stands in the text. The scoring relies on this
  // order when it compares first tags.
  for (const [, value = ""] of text.matchAll(phaseForm)) tags.add(`phase:${value.toLowerCase()}`);
  return [...tags];
}

export function parsePlanCheckboxes(markdown: string, source: PlanSource = "master_plan"): PlanCheckboxItem[] {
  const items: PlanCheckboxItem[] = [];
  // The ancestors of the current line, outermost first, each indented more than the one before.
  const open: PlanCheckboxItem[] = [];
  let isInFence = false;
  let headings: string[] = [];
  const isInChecklist = isChecklistOfSigns(markdown);
  for (const [lineIndex, rawLine] of markdown.split(/\r?\n/).entries()) {
    // The line of the fence itself is no item, and boxes up to the closing fence are skipped.
    if (rawLine.trim().startsWith("```")) isInFence = !isInFence;
    // A new heading drops those of its own level or deeper: after "## Phase 2" and "### Tasks",
    // "## Phase 3" stands alone.
    if (!isInFence && headingLine.test(rawLine)) headings = [...headings.filter((above) => levelOf(above) < levelOf(rawLine)), rawLine];
    // The line is brought into the usual box form for matching only; rawLine keeps what was
    // written.
    const found = isInFence ? null : checkboxLine.exec(withWholeBox(rawLine, { isInChecklist }));
    if (!found) continue;
    const [, space = "", box = " ", text = ""] = found;
    const indent = space.replaceAll("\t", "    ").length;
    // Equal indent makes a sibling, so that one is closed as well. With no ancestor left, -1 ends
    // the loop.
    while ((open.at(-1)?.indent ?? -1) >= indent) open.pop();
    const parent = open.at(-1);
    const { title, rest, phaseNumber, milestoneId, isTrackedHeading } = splitChecklistLineTitle(text);
    const item: PlanCheckboxItem = {
      lineIndex, indent, rawLine, title, phaseNumber, milestoneId, source,
      depth: open.length,
      parentLineIndex: parent?.lineIndex ?? null,
      status: /x/i.test(box) ? "done" : /[~/-]/.test(box) ? "in_progress" : "pending",
      fullRequirementLine: rest ? `${title}: ${rest}` : title,
      isDeferredOrPaused: deferredOrPaused.test(rawLine) || deferredParent.test([...headings, ...open.map((ancestor) => ancestor.rawLine)].join("\n")),
      isTrackedPhaseOrMilestone: source === "workspace_plan" || isTrackedHeading || (parent?.isTrackedPhaseOrMilestone ?? planSection.test(headings.join("\n"))),
      hasChildItems: false,
      hasActionableUnfinishedChildren: false,
    };
    if (parent) parent.hasChildItems = true;
    // Marks every ancestor, not just the parent, so a phase stays open for work two levels down.
    // Done or deferred items hold nobody back.
    if (item.status !== "done" && !item.isDeferredOrPaused) {
      for (const ancestor of open) ancestor.hasActionableUnfinishedChildren = true;
    }
    items.push(item);
    open.push(item);
  }
  return items;
}

function levelOf(heading: string): number {
  // The position of the first other character equals the number of signs: 2 for "## Tasks".
  return heading.search(/[^#]/);
}

export function summarizePlanProgress({ masterPlanMarkdown, activeWorkspacePlan }: Plans): PlanProgressSummary {
  const { markdown = "", status = "" } = activeWorkspacePlan ?? {};
  const workspaceItems = closedPlan.test(status.trim()) ? [] : parsePlanCheckboxes(markdown, "workspace_plan");
  const masterItems = parsePlanCheckboxes(masterPlanMarkdown).filter(({ isTrackedPhaseOrMilestone }) => isTrackedPhaseOrMilestone);
  // Workspace items come first, so they also lead the remaining ones.
  const allItems = [...workspaceItems, ...masterItems];
  // A parent whose children are all done, but whose own box is open, is itself what remains.
  const isOpen = (item: PlanCheckboxItem) => item.status !== "done" && !item.isDeferredOrPaused && !item.hasActionableUnfinishedChildren;
  const deferred = allItems.filter((item) => item.status !== "done" && item.isDeferredOrPaused);
  const completed = allItems.filter((item) => item.status === "done");
  const remainingPhases = allItems.filter(isOpen).map((item): RemainingPlanItem => {
    const { title: phaseTitle, phaseNumber, milestoneId, status: itemStatus, depth, source, fullRequirementLine } = item;
    // Searched only within the item's own plan, since the same line index may occur in both.
    const parent = (source === "master_plan" ? masterItems : workspaceItems).find(({ lineIndex }) => lineIndex === item.parentLineIndex);
    return {
      phaseTitle, phaseNumber, status: itemStatus, depth, source, fullRequirementLine,
      ...(milestoneId && { milestoneId }),
      ...(parent && { parentTitle: parent.title }),
    };
  });
  // At least one item must be done, or a plan without boxes would count as complete. Deferred
  // items don't stand in the way.
  return {
    allPhasesComplete: completed.length > 0 && remainingPhases.length === 0,
    // A phase that is only a heading may have no boxes yet: the owner knows whether all is done.
    hasPausedOrReviewBeforeLiveGate: deferred.some(({ rawLine }) => pausedForOwner.test(rawLine)) || (masterItems.length > 0 && !masterItems.some(isNumbered)),
    remainingPhases,
    completedPhaseTitles: completed.map(({ title }) => title),
    deferredOrPausedTitles: deferred.map(({ title }) => title),
    allItems,
  };
}

function isNumbered({ title, milestoneId }: PlanCheckboxItem): boolean {
  return milestoneId !== "" || trackedHeading.test(title);
}

/** How well an item fits the milestone that is looked for; 0 for not at all. The deeper of two, the better. */
function scoreMilestoneMatch(
  item: Pick<PlanCheckboxItem, "milestoneId" | "title" | "fullRequirementLine" | "depth">,
  targetTags: readonly string[],
  normalizedTarget: string,
  keywords: readonly string[],
): number {
  // The ways to match are tried from strong to weak: same milestone 120, same base 100, same phase
  // 95 or 70, one title within the other 85, shared keywords 72 to 80. Depth and the bonus for the
  // same first tag come on top where they apply.
  const { depth } = item;
  const itemTags = extractMilestoneTags(`${item.milestoneId} ${item.title}`);
  const milestones = (tags: readonly string[]) => tags.filter((tag) => tag.startsWith("milestone")).map((tag) => tag.replace(/^.*:/, ""));
  // "M5: Mails, needs M4" is about M5.
  const bonus = itemTags[0] === targetTags[0] ? 80 : 0;
  if (targetTags.some((tag) => tag.startsWith("milestone:") && itemTags.includes(tag))) return 120 + 5 * depth + bonus;
  const itemMilestones = milestones(itemTags);
  const targetMilestones = milestones(targetTags);
  // "M4b-live" and "M4b-code" meet here through "4b", below an exact match.
  if (targetMilestones.some((value) => itemMilestones.includes(value))) return 100 + 5 * depth;
  // Phases count only where the target names no milestone: "M7 of Phase 2" must not tick Phase 2.
  if (targetMilestones.length === 0 && targetTags.some((tag) => itemTags.includes(tag))) return (depth === 0 ? 95 : 70) + bonus;

  const title = normalize(item.title);
  const line = normalize(item.fullRequirementLine);
  // Very short titles such as "M4c" would be found in too many texts.
  const isLong = normalizedTarget.length >= 6 && title.length >= 6;
  if (isLong && (hasWords(title, normalizedTarget) || hasWords(normalizedTarget, title))) return 85 + 3 * depth;
  const hits = keywords.filter((word) => title.includes(word) || line.includes(word)).length;
  const share = hits / keywords.length;
  // Two of three keywords give 60 + 13.3, rounded to 73; one of two gives 0. Without keywords the
  // share is NaN, but hits is 0 and settles it first.
  return hits >= 2 && share >= 0.6 ? Math.round(60 + 20 * share) : 0;
}

/** Ticks the one milestone that a check has verified. */
export function autoCheckMatchingMilestone(
  markdown: string,
  { milestoneId = "", phaseHint = "", source }: { milestoneId?: string | undefined; phaseHint?: string | undefined; source?: PlanSource },
): MilestoneTickResult {
  // Hands the Markdown back untouched, line ends included.
  const skip = (skippedReason: SkippedReason): MilestoneTickResult =>
    ({ updatedMarkdown: markdown, markedPhaseTitle: "", markedLineIndex: -1, skippedReason });
  if (!markdown.trim()) return skip("empty_markdown");
  // The id goes first, so that its tag leads among those of its kind.
  const target = [milestoneId.trim(), phaseHint.trim()].filter(Boolean).join(" — ");
  if (!target) return skip("missing_explicit_target");

  const normalizedTarget = normalize(target);
  const keywords = normalizedTarget.split(" ").filter((word) => word.length >= 3 && !stopWords.has(word));
  const tags = extractMilestoneTags(target);
  const scoreOf = (item: PlanCheckboxItem) => scoreMilestoneMatch(item, tags, normalizedTarget, keywords);
  const items = parsePlanCheckboxes(markdown, source);
  // Done items stay in for the comparison further down. The score favours deeper items, while
  // likeness leaves depth out and adds 1 for the very same title, so it tells who is meant by
  // name.
  const similar = items
    .filter(({ isTrackedPhaseOrMilestone }) => isTrackedPhaseOrMilestone)
    .map((item) => ({ item, score: scoreOf(item), likeness: scoreOf({ ...item, depth: 0 }) + Number(normalize(item.title) === normalizedTarget) }))
    .filter(({ score }) => score > 0);
  const matches = similar.filter(({ item }) => item.status !== "done");
  // With equal score and likeness the earlier line wins, as the sort is stable.
  const [best] = matches
    .filter(({ item }) => !item.isDeferredOrPaused && !item.hasActionableUnfinishedChildren)
    .sort((one, other) => other.score - one.score || other.likeness - one.likeness);
  if (!best) {
    // A waiting item is reported before an unfinished parent when both match.
    if (matches.some(({ item }) => item.isDeferredOrPaused)) return skip("target_is_deferred_or_paused");
    return skip(matches.length > 0 ? "parent_has_unfinished_children" : "no_matching_actionable_milestone");
  }
  // Of a phase that is a heading, nobody has said which of its boxes are done: one that shares some words with it may not be.
  const headings = extractMilestoneTags(markdown.split("\n").filter((line) => headingLine.test(line)).join("\n"));
  // Shared keywords give at most 80, so such a box is refused here, while one whose title holds
  // the target gets at least 85 and goes on.
  if (best.score <= 80 && tags.some((tag) => headings.includes(tag))) return skip("parent_has_unfinished_children");
  // Where the one that is meant is ticked already, waits for the owner or isn't finished, no similar one is ticked in its place.
  const better = similar.filter(({ likeness }) => likeness > best.likeness).map(({ item }) => item);
  if (better.some(({ status }) => status === "done")) return skip("no_matching_actionable_milestone");
  if (better.some(({ isDeferredOrPaused }) => isDeferredOrPaused)) return skip("target_is_deferred_or_paused");
  // A child may be ticked although its parent fits better: for "Phase 2", a parent of that title
  // has likeness 176 and its child "Phase 2 card" 175, yet the child is the open work.
  if (better.some((item) => item.hasActionableUnfinishedChildren && !isBelow(best.item, item, items))) return skip("parent_has_unfinished_children");
  const { title, lineIndex } = best.item;
  // Split as the parser does, so lineIndex fits. The ticked text is joined with "\n", even where
  // the plan had Windows line ends.
  const lines = markdown.split(/\r?\n/);
  const line = lines[lineIndex] ?? "";
  // A line that openBox doesn't know, such as "☐ Phase 3", is first rewritten with a box in
  // brackets.
  lines[lineIndex] = (openBox.test(line) ? line : withWholeBox(line)).replace(openBox, "$1[x]");
  return { updatedMarkdown: lines.join("\n"), markedPhaseTitle: title, markedLineIndex: lineIndex };
}

function isBelow({ parentLineIndex }: PlanCheckboxItem, ancestor: PlanCheckboxItem, items: readonly PlanCheckboxItem[]): boolean {
  const parent = items.find(({ lineIndex }) => lineIndex === parentLineIndex);
  // Climbs parent by parent until the top, where no item is found. It compares objects, so both
  // items must come from this same list.
  return parent !== undefined && (parent === ancestor || isBelow(parent, ancestor, items));
}

/** What the model reads of the plans. */
export function buildStructuredPlanSummary({ maxChars, ...plans }: Plans & { maxChars: number }): string {
  // Whatever is asked for, the cap lies between 600 and 4000.
  const cap = Math.min(4000, Math.max(600, maxChars));
  const progress = summarizePlanProgress(plans);
  const { remainingPhases: remaining, deferredOrPausedTitles: deferred, completedPhaseTitles: completed } = progress;
  const { title, planId, status, version } = plans.activeWorkspacePlan ?? {};
  // Entries that don't apply are false, "" or undefined and fall out before the join.
  const lines = [
    `[STRUCTURED ACTIVE PLAN SUMMARY] Completed: ${completed.length} | Remaining Actionable: ${remaining.length} | Paused/Deferred: ${deferred.length}`,
    title && `Active Workspace Blueprint: "${title}" (planId: ${planId}, status: ${status}${version ? `, v${version}` : ""})`,
    remaining[0]?.parentTitle && `Active Parent Epic: ${remaining[0].parentTitle}`,
    remaining.length > 0 && "Next Actionable Milestones:",
    ...remaining.slice(0, 6).map((item) => {
      const box = item.status === "in_progress" ? "- [~] " : "- [ ] ";
      return `${box}${item.source === "workspace_plan" ? "(Workspace Plan) " : ""}${item.fullRequirementLine.slice(0, 220)}`;
    }),
    remaining.length > 6 && `... (+${remaining.length - 6} more actionable items)`,
    remaining.length === 0 && endOfPlan(progress),
    deferred.length > 0 && `Paused / Deferred (DO NOT AUTO-CHECK): ${deferred.slice(0, 4).map((text) => text.slice(0, 90)).join(" | ")}`,
  ];
  const summary = lines.filter(Boolean).join("\n");
  // Cuts from the end, so the counts and the next milestones outlast the paused titles.
  return summary.length > cap ? summary.slice(0, cap - 24) + cutNote : summary;
}

function endOfPlan({ hasPausedOrReviewBeforeLiveGate, allPhasesComplete }: PlanProgressSummary): string {
  // Comes before the check for completion, since both can be true and the owner's gate must then
  // be the one that is told.
  if (hasPausedOrReviewBeforeLiveGate) {
    return "All autonomous actionable milestones are complete. Paused at Owner Review-Before-Live gate (do NOT auto-check paused/deferred items).";
  }
  return allPhasesComplete ? "All actionable plan milestones are marked [x]." : "";
}

/** "phase 1" isn't in "phase 10". Both are normalized. */
function hasWords(text: string, words: string): boolean {
  // The added blanks let a match begin and end only at whole words, also at the edges of the text.
  return ` ${text} `.includes(` ${words} `);
}

/** Words in lower case with single blanks. "1.2" is one of them. */
function normalize(text: string): string {
  // A dot between two digits isn't a separator: "Milestone 1.2: Till" becomes "milestone 1.2
  // till". Letters of any script are kept.
  return text.toLowerCase().replace(/(?:(?!(?<=\d)\.\d)[^\p{L}\p{N}])+/gu, " ").trim();
}
