/*
 * Joins the comparison table, the written blueprint and the strengths into one markdown text and
 * shows it below the diagram, if there is one.
 */
import { quoteRiskyMermaidLabels } from "#plans/blueprint/mermaid-hygiene.ts";
import type { CouncilRun } from "#plans/council/council-types.ts";
import { buildComparisonTableMarkdown } from "#plans/council/papers/council-archive.ts";
import { MermaidBlock } from "../../../chat/markdown/MermaidBlock.tsx";
import { ReviewerText } from "../../text/ReviewerText.tsx";

/** How the reviewers would build it. */
export function CouncilBlueprint({ run: { comparisonRows, mermaidDiagram, logicBlueprintMarkdown, strengths } }: { run: CouncilRun }) {
  // Empty parts and the false left by an empty strengths list are filtered out before joining, so
  // no heading stands without its list and no gaps appear.
  const text = [
    buildComparisonTableMarkdown(comparisonRows),
    logicBlueprintMarkdown,
    strengths.length > 0 && `**What is good about it**\n\n${strengths.map((strength) => `- ${strength}`).join("\n")}`,
  ].filter(Boolean).join("\n\n");
  return (
    <div className="flex flex-col gap-3">
      {mermaidDiagram && <MermaidBlock code={quoteRiskyMermaidLabels(mermaidDiagram)} look="plan" />}
      <ReviewerText markdown={text} />
    </div>
  );
}
