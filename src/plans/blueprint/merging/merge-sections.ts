import type { PlanUpdateReceipt } from "#common/plans/plan-record.ts";
import { oneLine } from "#common/text/one-line.ts";
import { type BlueprintSection, type BlueprintSectionSplit, haveSamePurpose, sectionOf } from "../blueprint-sections.ts";
import { firstMermaidDiagram, type MermaidStatus, reconcileMermaidBlocks } from "../mermaid-hygiene.ts";
import { phaseNumberOf, withoutPhaseNumber } from "../phase-number.ts";
import { linesOf, readPlanLines } from "../plan-lines.ts";
import { nameBeforeMore, stepKey } from "../same-steps.ts";
import { withBoxesOfSteps } from "./boxes-of-steps.ts";
import { restoreLostSectionDetails } from "./section-details.ts";

type SectionChanges = Pick<
  PlanUpdateReceipt,
  "addedSections" | "updatedSections" | "autoRestoredSections" | "restoredDetailsCount" | "preservedSectionsCount" | "mermaidUpdated" | "mermaidStatus"
>;

/** Puts a new text in the place of the old one, and what it has forgotten back into it. */
export function mergeSections(
  head: BlueprintSectionSplit,
  staged: BlueprintSectionSplit,
  allowRemovals = false,
): { plan: BlueprintSectionSplit; changes: SectionChanges } {
  let mermaidStatus: MermaidStatus = "unchanged";
  let restoredDetails = 0;
  const mergeBody = (was: string, text: string) => {
    const written = withBoxesOfSteps(was, text);
    if (written === was || ((!written || (was && standsForOld.test(written))) && !allowRemovals)) return was;
    const { mergedBody, restoredDetailsCount } = restoreLostSectionDetails({ originalBody: was, stagedBody: written, allowRemovals });
    restoredDetails += restoredDetailsCount;
    const reconciled = reconcileMermaidBlocks(mergedBody, firstMermaidDiagram(was));
    if (reconciled.mermaidStatus !== "unchanged") mermaidStatus = reconciled.mermaidStatus;
    return reconciled.markdown;
  };

  const preamble = mergeBody(head.preamble, staged.preamble);
  const pairs = pairSections(staged.sections, head.sections, { isRewritten: true });
  const merged = staged.sections.map((section) => {
    const was = pairs.get(section);
    return { was, section: { ...section, body: mergeBody(was?.body ?? "", section.body) } };
  });

  const found = new Set(pairs.values());
  const moved = movedSections(head.sections.filter((section) => !found.has(section)), [...found], staged);
  const lost = allowRemovals ? [] : head.sections.filter((section) => !found.has(section) && !moved.includes(section));
  for (const section of lost) {
    const above = head.sections[head.sections.indexOf(section) - 1];
    const place = above ? merged.findIndex(({ was }) => was === above) + 1 : 0;
    merged.splice(place, 0, { was: section, section });
  }

  const titlesOf = (sections: typeof merged) => sections.map(({ section }) => section.cleanTitle);
  return {
    plan: { h1Line: staged.h1Line || head.h1Line, preamble, sections: merged.map(({ section }) => section) },
    changes: {
      addedSections: titlesOf(merged.filter(({ was }) => !was)),
      updatedSections: titlesOf(merged.filter(({ was, section }) => was && was.body !== section.body)),
      autoRestoredSections: lost.map(({ cleanTitle }) => cleanTitle),
      restoredDetailsCount: restoredDetails || undefined,
      preservedSectionsCount: merged.filter(({ was, section }) => was?.body === section.body).length,
      mermaidUpdated: ["updated", "sanitized"].includes(mermaidStatus),
      mermaidStatus,
    },
  };
}

/** "(unchanged)", "[as before]" or "…" alone, in whichever language: models spare themselves the text. */
const standsForOld = /^[*_]{0,2}(?:\([^()\n]+\)|\[[^[\]\n]+\]|<!--[^\n]*-->|\.{3}|…)[*_]{0,2}\.?$/;

/** Shorter ones, such as "None.", stand under many headings. */
const shortestMoved = 12;

/** Of the old sections without a partner, those whose every word is there still: under another heading, or under several. */
function movedSections(missing: readonly BlueprintSection[], found: readonly BlueprintSection[], { preamble, sections }: BlueprintSectionSplit): BlueprintSection[] {
  // Each phase may end with "Run the tests": what stands in the other phases is theirs.
  const free = new Map<string, number>();
  for (const point of [preamble, ...sections.map(({ body }) => body)].flatMap(pointsIn)) free.set(point, (free.get(point) ?? 0) + 1);
  const take = (point: string) => {
    const count = free.get(point) ?? 0;
    free.set(point, count - 1);
    return count > 0;
  };
  for (const { body } of found) pointsIn(body).forEach(take);
  return missing.filter(({ body }) => {
    const points = pointsIn(body);
    return points.join(" ").length >= shortestMoved && points.every(take);
  });
}

/** Each step and line, however it is marked. */
function pointsIn(text: string): string[] {
  return readPlanLines(linesOf(text)).flatMap((read) => {
    if (read.kind === "step") return stepKey(read.label) || read.label;
    const point = oneLine(read.line.replace(/^\s*(?:[-*+]|\d+\.)\s+/, "")).toLowerCase();
    return point && read.kind !== "heading" && read.kind !== "fence" ? point : [];
  });
}

type Likeness = (a: BlueprintSection, b: BlueprintSection) => boolean;

/** What two texts of one section have in common, the surest sign first. */
function likenessesIn(sections: readonly BlueprintSection[], old: readonly BlueprintSection[], isRewritten: boolean): Likeness[] {
  const areCalledAlike = (nameOf: (section: BlueprintSection) => string): Likeness => {
    // "1. Mai" and "2. Mai" differ in nothing but their numbers.
    const needsNumber = (name: string) => [sections, old].some((text) =>
      new Set(text.filter((section) => nameOf(section) === name).map(({ cleanTitle }) => cleanTitle)).size > 1);
    return (a, b) => nameOf(a) === nameOf(b) && !needsNumber(nameOf(a));
  };
  const numbers = new Set(sections.map(({ cleanTitle }) => phaseNumberOf(cleanTitle)));
  const haveSameWords = areCalledAlike(({ cleanTitle }) => withoutPhaseNumber(cleanTitle).toLowerCase());
  // Where nothing has taken the number of "Phase 1: Build", "Phase 3: Build" is a further one.
  const isRenumbered: Likeness = (section, was) =>
    haveSameWords(section, was) && (!phaseNumberOf(section.cleanTitle) || numbers.has(phaseNumberOf(was.cleanTitle) || "1"));
  /** "Phase 2" and "Launch" are both short for "Phase 2: Launch", unless another phase is called so, too. */
  const shortNames = new Map(old.map((section) => [section, shortNamesOf(section)]));
  const isShortFor: Likeness = ({ normalizedKey: name }, was) =>
    Boolean(shortNames.get(was)?.includes(name)) && old.filter((section) => shortNames.get(section)?.includes(name)).length === 1;
  return [
    (a, b) => a.cleanTitle === b.cleanTitle,
    areCalledAlike(({ normalizedKey }) => normalizedKey),
    ...(isRewritten ? [isRenumbered] : []),
    haveSamePurpose,
    isShortFor,
  ];
}

export function shortNamesOf({ cleanTitle }: BlueprintSection): string[] {
  const names = [nameBeforeMore(cleanTitle), phaseNumberOf(cleanTitle) && withoutPhaseNumber(cleanTitle)];
  return names.filter(Boolean).map((name) => sectionOf(name, "").normalizedKey);
}

/** Which of the old sections each new one takes the place of. */
export function pairSections(
  sections: readonly BlueprintSection[],
  old: readonly BlueprintSection[],
  { isRewritten = false } = {},
): Map<BlueprintSection, BlueprintSection> {
  const pairs = new Map<BlueprintSection, BlueprintSection>();
  const free = new Set(old);
  for (const areAlike of likenessesIn(sections, old, isRewritten)) {
    for (const section of sections) {
      const same = pairs.has(section) ? undefined : [...free].find((candidate) => areAlike(section, candidate));
      if (!same) continue;
      pairs.set(section, same);
      free.delete(same);
    }
  }
  return pairs;
}
