/*
 * Merges an old plan with a newer text, with single changes or with a second plan, and returns the
 * text with its title, invariants and a receipt of what changed. All three ways run through one
 * full merge: single changes are first patched into the original, and two plans are first joined
 * section by section. The merge works on lifted, split texts and applies the invariants before it
 * compares the steps.
 */
import type { PlanUpdateReceipt } from "#common/plans/plan-record.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import {
  type BlueprintSectionSplit, joinBlueprintSections, liftSections, lowerSections, splitBlueprintSections, titleOf,
} from "../blueprint-sections.ts";
import { normalizeMarkdownSpacing } from "../normalize-plan-markdown.ts";
import { parseBlueprintMarkdown } from "../parse-blueprint.ts";
import { stepKey } from "../same-steps.ts";
import { joinBodies } from "./join-bodies.ts";
import { mergeSections, pairSections } from "./merge-sections.ts";
import { type BlueprintChanges, patchBlueprint, withoutMarks } from "./patch-sections.ts";
import { applyPinnedInvariants, derivePinnedInvariants } from "./pinned-invariants.ts";

interface MergeBase {
  baseVersion: number;
  /** What the new text leaves out is gone; else it comes back. */
  allowSectionRemovals?: boolean;
  pinnedInvariants: readonly string[];
}

export interface MergedBlueprint {
  markdown: string;
  /** Empty when the text has no level-1 heading. */
  title: string;
  pinnedInvariants: string[];
  receipt: PlanUpdateReceipt;
}

/** A new text for a plan, without the loss of what its writer forgot to repeat. */
export function mergeBlueprintMarkdown({
  originalMarkdown,
  stagedMarkdown,
  baseVersion,
  allowSectionRemovals,
  pinnedInvariants,
}: MergeBase & { originalMarkdown: string; stagedMarkdown: string }): MergedBlueprint {
  const [head, staged] = [liftSections(originalMarkdown), liftSections(stagedMarkdown)];
  const { plan, changes } = mergeSections(splitBlueprintSections(head.markdown), splitBlueprintSections(staged.markdown), allowSectionRemovals);
  const joined = normalizeMarkdownSpacing(joinBlueprintSections(plan));
  // The headings go back down only when both texts were lifted; otherwise the plan keeps the form
  // it was merged in.
  const merged = head.isLifted && staged.isLifted ? lowerSections(joined) : joined;
  const invariants = derivePinnedInvariants(merged, pinnedInvariants);
  const { markdown } = applyPinnedInvariants(merged, invariants);
  const knownSteps = stepKeysOf(originalMarkdown);
  const steps = stepKeysOf(markdown);
  // Old steps A and B against new A, C and D give two new keys and one gone, so one step counts as
  // added. A second copy of a known step adds nothing, as its key is known.
  const newSteps = steps.filter((key) => !knownSteps.includes(key));
  // One that reads otherwise now is no new one.
  const goneSteps = knownSteps.filter((key) => !steps.includes(key));
  return {
    markdown,
    title: titleOf(plan),
    pinnedInvariants: invariants,
    receipt: {
      baseVersion,
      ...changes,
      checklistAddedCount: Math.max(0, newSteps.length - goneSteps.length),
      modeUsed: "reconciled_full",
    },
  };
}

/** Changes single sections, the diagram and the marks of steps; everything else stays word for word. */
export function applyPlanSectionOperations({
  originalMarkdown, baseVersion, pinnedInvariants, ...changes
}: MergeBase & BlueprintChanges & { originalMarkdown: string }): MergedBlueprint {
  // A section that the patch took out would come back in this merge if the permission to remove
  // weren't handed on as well.
  const merged = mergeBlueprintMarkdown({
    originalMarkdown,
    stagedMarkdown: patchBlueprint(originalMarkdown, changes),
    baseVersion,
    allowSectionRemovals: changes.allowSectionRemovals,
    pinnedInvariants,
  });
  return { ...merged, receipt: { ...merged.receipt, modeUsed: "surgical_patch" } };
}

export function mergeTwoPlans({
  primaryMarkdown,
  secondaryMarkdown,
  mergedTitle,
  ...base
}: Omit<MergeBase, "allowSectionRemovals"> & {
  primaryMarkdown: string;
  secondaryMarkdown: string;
  mergedTitle?: string;
}): MergedBlueprint {
  const primary = splitBlueprintSections(liftSections(primaryMarkdown).markdown);
  const secondary = splitBlueprintSections(liftSections(secondaryMarkdown).markdown);
  // Both plans are meant to go on: a section that both have holds the text of both.
  const pairs = pairSections(secondary.sections, primary.sections, { isRewritten: true });
  // The second plan plays the new text, with the first plan's words put before its own. Sections
  // that only the first plan has are left to the merge below, which restores them unless their
  // words stand elsewhere.
  const joined: BlueprintSectionSplit = {
    h1Line: secondary.h1Line,
    preamble: joinBodies(primary.preamble, secondary.preamble),
    sections: secondary.sections.map((section) => ({ ...section, body: joinBodies(pairs.get(section)?.body ?? "", section.body) })),
  };
  const merged = mergeBlueprintMarkdown({ ...base, originalMarkdown: primaryMarkdown, stagedMarkdown: joinBlueprintSections(joined) });
  const title = withoutMarks(mergedTitle) || merged.title;
  // The replacement is a function so that "$&" in a title is written as it stands. Only a heading
  // at the very start is replaced; without one, the title is returned but not written into the
  // text.
  return {
    ...merged,
    title,
    markdown: merged.markdown.replace(/^# .*/, () => `# ${title}`),
    receipt: { ...merged.receipt, modeUsed: "merged_plans" },
  };
}

const mostTold = 3;

/** What a save changed, in one line. */
export function formatPlanUpdateReceipt(receipt?: PlanUpdateReceipt): string {
  if (!receipt) return "";
  const { addedSections: added, updatedSections: updated, autoRestoredSections: restored, preservedSectionsCount } = receipt;
  // Restored sections are among the preserved ones, too: 2 restored among 5 preserved are told as
  // 2, and with none restored it is 5.
  const kept = restored.length > 0 ? restored.length : preservedSectionsCount;
  const parts = [
    added.length > 0 && `New: ${someNames(added, mostTold)}`,
    updated.length > 0 && `Changed: ${someNames(updated, mostTold)}`,
    receipt.mermaidUpdated && "The drawing is new",
    receipt.checklistAddedCount > 0 && counted(receipt.checklistAddedCount, "more step"),
    kept > 0 && `${counted(kept, "section")} as before`,
  ];
  return parts.filter(Boolean).join(" • ") || "Nothing else has changed";
}

export function stepKeysOf(markdown: string): string[] {
  return parseBlueprintMarkdown(markdown).checklist.map(({ label }) => stepKey(label));
}
