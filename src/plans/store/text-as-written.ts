/*
 * Takes a text over whole and gives it the shape of a merge result, so that it can become a
 * revision. The diagrams are reconciled first; the title, the pinned invariants and the receipt
 * are then read from that repaired text, not from the one handed in.
 */
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { splitBlueprintSections, titleOf } from "../blueprint/blueprint-sections.ts";
import type { MergedBlueprint } from "../blueprint/merging/blueprint-merge.ts";
import { derivePinnedInvariants } from "../blueprint/merging/pinned-invariants.ts";
import { firstMermaidDiagram, reconcileMermaidBlocks } from "../blueprint/mermaid-hygiene.ts";
import { headOf } from "./plan-revision.ts";

/** A first text, or what the owner has written himself: only diagrams are repaired. */
export function textAsWritten(written: string, plan: PlanArtifact | null): MergedBlueprint {
  const head = headOf(plan);
  const { markdown, mermaidStatus } = reconcileMermaidBlocks(written, firstMermaidDiagram(head?.markdown ?? ""));
  const split = splitBlueprintSections(markdown);
  const titles = split.sections.map(({ cleanTitle }) => cleanTitle);
  // With a head every section counts as updated, changed or not, and none as added; without one it
  // is the reverse, and `baseVersion` stays undefined.
  return {
    markdown,
    title: titleOf(split),
    pinnedInvariants: derivePinnedInvariants(markdown, plan?.pinnedInvariants ?? []),
    receipt: {
      baseVersion: head?.version,
      addedSections: head ? [] : titles,
      updatedSections: head ? titles : [],
      autoRestoredSections: [],
      preservedSectionsCount: 0,
      mermaidUpdated: firstMermaidDiagram(markdown) !== undefined,
      mermaidStatus,
      checklistAddedCount: 0,
      modeUsed: head ? "reconciled_full" : "initial",
    },
  };
}
