import type { PlanUpdateReceipt } from "#common/plans/plan-record.ts";
import { type BlueprintSection, type BlueprintSectionSplit, haveSamePurpose } from "../blueprint-sections.ts";
import { firstMermaidDiagram, type MermaidStatus, reconcileMermaidBlocks } from "../mermaid-hygiene.ts";
import { restoreLostSectionDetails } from "./section-details.ts";

type SectionChanges = Pick<
  PlanUpdateReceipt,
  "addedSections" | "updatedSections" | "autoRestoredSections" | "preservedSectionsCount" | "mermaidUpdated" | "mermaidStatus"
>;

/** Puts a new text in the place of the old one, and what it has forgotten back into it. */
export function mergeSections(
  head: BlueprintSectionSplit,
  staged: BlueprintSectionSplit,
  allowRemovals = false,
): { plan: BlueprintSectionSplit; changes: SectionChanges } {
  let mermaidStatus: MermaidStatus = "unchanged";
  const mergeBody = (was: string, written: string) => {
    if (written === was || (!written && !allowRemovals)) return was;
    const { mergedBody } = restoreLostSectionDetails({ originalBody: was, stagedBody: written, allowRemovals });
    const reconciled = reconcileMermaidBlocks(mergedBody, firstMermaidDiagram(was));
    if (reconciled.mermaidStatus !== "unchanged") mermaidStatus = reconciled.mermaidStatus;
    return reconciled.markdown;
  };

  const preamble = mergeBody(head.preamble, staged.preamble);
  const pairs = pairSections(staged.sections, head.sections);
  const merged = staged.sections.map((section) => {
    const was = pairs.get(section);
    return { was, section: { ...section, body: mergeBody(was?.body ?? "", section.body) } };
  });

  const found = new Set(pairs.values());
  const lost = allowRemovals ? [] : head.sections.filter((section) => !found.has(section));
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
      preservedSectionsCount: merged.filter(({ was, section }) => was?.body === section.body).length,
      mermaidUpdated: ["updated", "sanitized"].includes(mermaidStatus),
      mermaidStatus,
    },
  };
}

/** What two texts of one section have in common, the surest sign first. */
const likenesses: readonly ((a: BlueprintSection, b: BlueprintSection) => boolean)[] = [
  (a, b) => a.cleanTitle === b.cleanTitle,
  (a, b) => a.normalizedKey === b.normalizedKey,
  haveSamePurpose,
];

/** Which of the old sections each new one takes the place of. */
export function pairSections(
  sections: readonly BlueprintSection[],
  old: readonly BlueprintSection[],
): Map<BlueprintSection, BlueprintSection> {
  const pairs = new Map<BlueprintSection, BlueprintSection>();
  const free = new Set(old);
  for (const areAlike of likenesses) {
    for (const section of sections) {
      const same = pairs.has(section) ? undefined : [...free].find((candidate) => areAlike(section, candidate));
      if (!same) continue;
      pairs.set(section, same);
      free.delete(same);
    }
  }
  return pairs;
}
