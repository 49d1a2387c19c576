/**
 * Builds the text that tells a reviewer what has changed in a plan since an earlier review. Both
 * versions are compared as sets of lines, and the lines found in only one of them are joined with
 * the earlier findings into one block. Each cap keeps the first entries and drops the rest without
 * a note.
 */
const mostAddedLines = 65;
const mostRemovedLines = 40;
const mostFindings = 10;

/** For a plan that was reviewed before: what has changed since, and what was found then. */
export function buildDiffAwareReReviewBlock({ previousPlanText = "", currentPlanText, previousFindings = [], previousVersion = 1 }: {
  previousPlanText?: string;
  currentPlanText: string;
  previousFindings?: readonly string[];
  previousVersion?: number;
}): { isReReview: boolean; diffMarkdown: string } {
  const [previous, current] = [previousPlanText.trim(), currentPlanText.trim()];
  // Without an earlier text, or with a change only in the outer whitespace, the earlier findings
  // are left out as well.
  if (!previous || previous === current) return { isReReview: false, diffMarkdown: "" };
  const added = linesOnlyIn(current, previous).slice(0, mostAddedLines);
  const removed = linesOnlyIn(previous, current).slice(0, mostRemovedLines);
  const findings = previousFindings.slice(0, mostFindings).map((finding, index) => `${index + 1}. ${finding}`);
  const diffMarkdown = [
    ["=== DIFF-AWARE RE-REVIEW MODE (CONVERGENCE CHECK) ==="],
    ['Verify whether prior flagged findings were resolved cleanly and flag ONLY genuine new bugs or architectural regressions. Do NOT invent fresh stylistic nitpicks if prior findings are fixed — return VERDICT "APPROVED" when clean!'],
    findings.length > 0 ? [`PRIOR FLAGGED FINDINGS (from Review v${previousVersion}):`, ...findings] : [],
    added.length > 0 ? ["ADDED / UPDATED PLAN LINES:", ...added.map((line) => `+ ${line}`)] : [],
    removed.length > 0 ? ["REMOVED PLAN LINES:", ...removed.map((line) => `- ${line}`)] : [],
  ].filter((part) => part.length > 0).map((part) => part.join("\n")).join("\n\n");
  return { isReReview: true, diffMarkdown };
}

/**
 * Place and indentation don't count: a moved line is no change, nor is a second copy of a known
 * one. A reworded line shows up twice, once as added and once as removed.
 */
function linesOnlyIn(text: string, other: string): string[] {
  const known = new Set(other.split("\n").map((line) => line.trim()));
  return text.split("\n").filter((line) => line.trim() && !known.has(line.trim()));
}
