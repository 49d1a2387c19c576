/*
 * Turns a council run into Markdown: the full archive, the results alone, and the table for the
 * chat. The archive puts a head with the run's data before renderCouncilResults, which gathers
 * small lists of lines and joins them once at the end. The helpers for file names, headings and
 * details are exported, so that other papers name and number things in the same way.
 */
import type { CouncilComparisonRow, CouncilFinding, CouncilLeg, CouncilRun } from "../council-types.ts";

/** The plan's slug may come from a model. */
export function councilFileName(kind: "council" | "handoff", { planSlug, version }: Pick<CouncilRun, "planSlug" | "version">): string {
  // Each run of other characters becomes one underscore, so slashes and dots can't lead to another
  // folder: "../../etc/x" becomes "_etc_x". What is left is cut to 80 characters, and only an
  // empty slug falls back to "plan".
  return `${kind}_${planSlug.replace(/[^\w-]+/g, "_").slice(0, 80) || "plan"}_v${version}`;
}

/** The whole run as a file. */
export function renderCouncilArchive(run: CouncilRun): string {
  return [
    `# Plan Review Council Archive — ${run.planTitle} (v${run.version})`,
    "",
    `- **Verdict:** \`${run.verdict}\` (Readiness Score: **${run.readinessScore ?? "--"}/100**)`,
    `- **Plan SHA-256:** \`${run.planHash.slice(0, 16)}\``,
    `- **Mode:** ${run.isReReview ? "Diff-Aware Re-Review" : "Full Plan Audit"}`,
    `- **Reviewers:** ${run.legs.map(({ label, status }) => `${label} (${status})`).join(", ")}`,
    `- **Training Eligible:** \`${run.trainingEligible}\` *(Part F Anti-Distillation Provenance Gate)*`,
    "",
    renderCouncilResults(run),
  ].join("\n");
}

/** What the reviewers have said. */
export function renderCouncilResults(
  { executiveBrief, mermaidDiagram, logicBlueprintMarkdown, comparisonRows, strengths, findings, legs }: CouncilRun,
): string {
  // An absent part gives an empty list and so leaves neither heading nor gap. Findings and
  // reviewers keep their headings even when there are none.
  return [
    ...section("Executive Brief", executiveBrief),
    ...section("Architecture & Risk Flow Diagram", mermaidDiagram && `\`\`\`mermaid\n${mermaidDiagram}\n\`\`\``),
    ...section("Logic Blueprint", logicBlueprintMarkdown),
    ...section("Current Plan vs Recommended Blueprint", archiveTable(comparisonRows)),
    ...section("Key Strengths", strengths.map((strength) => `- ${strength}`).join("\n")),
    `## Synthesized Findings (${findings.length})`,
    ...(findings.length > 0 ? findings.flatMap(findingLines) : ["- No blocking engineering traps flagged.", ""]),
    "## Individual Reviewer Breakdowns",
    ...legs.flatMap(legLines),
  ].join("\n");
}

/**
 * The closing "" becomes the blank line before the next heading.
 */
function section(title: string, text: string | undefined): string[] {
  return text ? [`## ${title}`, text, ""] : [];
}

/**
 * Returns "" without rows, so that section() drops the heading along with the table. A pipe inside
 * a cell would start a new column, hence the slash.
 */
function archiveTable(rows: readonly CouncilComparisonRow[]): string {
  if (rows.length === 0) return "";
  return [
    "| Aspect | Current Plan | Recommended Blueprint | Impact |",
    "| --- | --- | --- | --- |",
    ...rows.map(({ aspect, currentPlan, recommended, impact }) =>
      `| ${[aspect, currentPlan, recommended, impact].map((cell) => cell.replaceAll("|", "/")).join(" | ")} |`),
  ].join("\n");
}

/** The heading that a finding has in every file. */
export function findingHeading({ severity, agreementRatioLabel, sectionRef }: CouncilFinding, index: number): string {
  // The index counts from 0 and the heading from 1, as in "### 1. [HIGH · 2 of 3 reviewers]
  // Payment".
  return `### ${index + 1}. [${severity.toUpperCase()} · ${agreementRatioLabel}] ${sectionRef}`;
}

/** A finding in one line. */
export function findingInShort({ sectionRef, trap }: CouncilFinding): string {
  return `${sectionRef}: ${trap}`;
}

/** A detail that a finding may lack. */
export function findingDetail(name: string, text: string | undefined): string {
  return text ? `- **${name}:** ${text}` : "";
}

/**
 * A missing detail still takes up its place as an empty line, because the lines are joined without
 * a filter; Markdown shows no difference.
 */
export function findingLines(finding: CouncilFinding, index: number): string[] {
  return [
    findingHeading(finding, index),
    `- **Trap:** ${finding.trap}`,
    findingDetail("Why It Breaks", finding.whyItBreaks),
    `- **Concrete Fix:** ${finding.concreteFix}`,
    findingDetail("Verification", finding.verificationStep),
    findingDetail("Divergent View", finding.disagreementNote),
    "",
  ];
}

function legLines({ label, modelId, status, durationMs = 0, error, summary }: CouncilLeg): string[] {
  // An error takes the place of the summary when a leg has both.
  const said = error ? `> Error: ${error}` : summary;
  // 1540 ms reads "1.5s", and a leg without a duration reads "0.0s".
  return [`### ${label} (${modelId} · ${status} · ${(durationMs / 1000).toFixed(1)}s)`, ...(said ? [said] : []), ""];
}

/** For the card in the chat; "" without rows. */
export function buildComparisonTableMarkdown(rows: readonly CouncilComparisonRow[]): string {
  if (rows.length === 0) return "";
  // A line break would end the table row, so it becomes a space, and the pipe becomes a slash for
  // the sake of the columns.
  const clean = (cell: string) => cell.replaceAll("|", "/").replace(/\r?\n/g, " ").trim();
  return [
    "| Component / Decision | Current Plan | Hardened Blueprint | Impact |",
    "| :--- | :--- | :--- | :--- |",
    ...rows.map(({ aspect, currentPlan, recommended, impact }) =>
      `| **${clean(aspect)}** | ${clean(currentPlan)} | ${clean(recommended)} | ${clean(impact)} |`),
  ].join("\n");
}
