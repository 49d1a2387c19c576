// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { CouncilFinding, CouncilRun } from "../council-types.ts";
import { buildComparisonTableMarkdown, renderCouncilArchive } from "./council-archive.ts";
import { buildFallbackFindingsFlowchart, sanitizeCouncilDiagram } from "./council-diagram.ts";
import { buildFilteredIdeHandoff } from "./ide-handoff.ts";

/**
 * A finding with the required fields only; a test adds the optional details that it is about.
 */
const finding = (id: string, more: Partial<CouncilFinding> = {}): CouncilFinding => ({
  id, severity: "high", agreementRatioLabel: "2 of 3 reviewers", sectionRef: "Payment", trap: `Trap ${id}`, concreteFix: "Mend it", ...more,
});

/**
 * The gaps are deliberate test data: no readiness score, no logic blueprint, and no duration for
 * the second leg. The first table row has a pipe and a line break in its cells, and the hash is
 * longer than the 16 characters that the archive shows.
 */
const run: CouncilRun = {
  planTitle: "Shop", planSlug: "plan_1_abc", companyEntityId: "shop", version: 2, planHash: "0123456789abcdef0123", status: "done", verdict: "WARNINGS",
  isReReview: true, findings: [finding("a", { whyItBreaks: "Twice", codeOrSpecSnippet: "key: id" }), finding("b")],
  executiveBrief: "Nearly there.", mermaidDiagram: "flowchart TD",
  comparisonRows: [{ aspect: "Queue|s", currentPlan: "none\nat all", recommended: "one", impact: "safe" }],
  strengths: ["Small"], trainingEligible: false, startedAt: 0,
  legs: [
    { targetId: "1", label: "One", modelId: "m1", roleLens: "architecture", status: "done", durationMs: 1540, summary: "Good." },
    { targetId: "2", label: "Two", modelId: "m2", roleLens: "scale_cost", status: "error", error: "HTTP 500" },
  ],
  legResults: [],
};

// Compares the complete text, so a changed blank line fails too. The three empty lines after a
// finding are its missing verification, its missing divergent view and the closing separator. The
// missing blueprint leaves no heading, the failed reviewer shows the error, and the text ends in a
// line break because the last leg closes with "".
it("writes down the whole run", () => {
  expect(renderCouncilArchive(run)).toBe(`# Plan Review Council Archive — Shop (v2)

- **Verdict:** \`WARNINGS\` (Readiness Score: **--/100**)
- **Plan SHA-256:** \`0123456789abcdef\`
- **Mode:** Diff-Aware Re-Review
- **Reviewers:** One (done), Two (error)
- **Training Eligible:** \`false\` *(Part F Anti-Distillation Provenance Gate)*

## Executive Brief
Nearly there.

## Architecture & Risk Flow Diagram
\`\`\`mermaid
flowchart TD
\`\`\`

## Current Plan vs Recommended Blueprint
| Aspect | Current Plan | Recommended Blueprint | Impact |
| --- | --- | --- | --- |
| Queue/s | none
at all | one | safe |

## Key Strengths
- Small

## Synthesized Findings (2)
### 1. [HIGH · 2 of 3 reviewers] Payment
- **Trap:** Trap a
- **Why It Breaks:** Twice
- **Concrete Fix:** Mend it



### 2. [HIGH · 2 of 3 reviewers] Payment
- **Trap:** Trap b

- **Concrete Fix:** Mend it



## Individual Reviewer Breakdowns
### One (m1 · done · 1.5s)
Good.

### Two (m2 · error · 0.0s)
> Error: HTTP 500
`);
  // Index 2 is the first data row, after the header and the divider. Here the line break in the
  // cell has become a space.
  expect(buildComparisonTableMarkdown(run.comparisonRows).split("\n")[2]).toBe("| **Queue/s** | none at all | one | safe |");
});

it("hands on what the owner kept, and says what he rejected", () => {
  // Finding "a" is kept and "b" thereby rejected. The note has spaces to trim, and the second
  // pinned text is blank, so only one turn may be counted.
  const request = { run, checkedIds: ["a"], ownerNote: " Hurry ", pinnedFollowUpNotes: ["Q: Why?", " "] };
  // Whatever isn't a text lands in counts, so an additional field in the result would fail the
  // next check.
  const { markdown, idePointerPrompt, ...counts } = buildFilteredIdeHandoff(request);
  expect(counts).toEqual({ checkedCount: 1, rejectedCount: 1 });
  expect(markdown).toContain("## Owner Note\nHurry\n\n## Executive Brief\nNearly there.\n\n## Approved Findings to Evaluate (1/2)\n### 1. ");
  // The blank line before the fence is the missing verification; the two after it are the missing
  // alternate view and the separator.
  expect(markdown).toContain("- **Proposed Fix:** Mend it\n\n```\nkey: id\n```\n\n\n## Direct Reviewer Q&A Conversation (1 turn — Evaluate");
  // The rejected findings come last, struck through and without a fix.
  expect(markdown.endsWith("Do Not Implement or Re-Argue\n- ~~Payment: Trap b~~\n")).toBe(true);
  // Written out in full, as this sentence is all that the coding program gets: path, verdict,
  // counts and the trimmed note have to be right.
  expect(idePointerPrompt).toBe(
    '[VYRA BOT PLAN REVIEW — REVIEW ONLY, DO NOT BUILD] Read .daravor/reviews/handoff_plan_1_abc_v2.md (Verdict: WARNINGS, 1/2 owner-selected items + 1 Reviewer Q&A turn, 1 explicitly excluded) and reply with your assessment of both the findings and the Reviewer Q&A discussion, plus anything we missed. Owner note: "Hurry"',
  );
  // The opposite case: everything is kept, there are no notes, and the slug tries to climb out of
  // the folder. The rejected part, the Q&A part and the owner's note must vanish from both texts.
  const all = buildFilteredIdeHandoff({ run: { ...run, planSlug: "../../etc/x" }, checkedIds: ["a", "b"], planFile: ".daravor/plans/x.md" });
  expect(all.markdown).toContain("> The plan lies in `.daravor/plans/x.md`.\n\n## Executive");
  expect(all.markdown).not.toContain("Rejected");
  expect(all.idePointerPrompt).toMatch(/Read \.daravor\/reviews\/handoff__etc_x_v2\.md \(Verdict: WARNINGS, 2\/2 owner-selected items\) and reply with your assessment of anything we missed\.$/);
});

// In order: a fenced diagram with escaped line breaks and tags, a plain one, one that is 17
// characters long and so one short of the minimum, an unknown kind, a script link, one of about
// 5600 characters that only the exact limit refuses, and a value that is no string.
it.each<[unknown, string | null]>([
  ['```mermaid\\nflowchart TD\\n  A["<b>Bold</b>"] --> B\\n```', 'flowchart TD\n  A[" Bold "] --> B'],
  ["sequenceDiagram\n  A->>B: hello", "sequenceDiagram\n  A->>B: hello"],
  ["flowchart TD A-->", null],
  ["pie title Things that are round", null],
  ["flowchart TD\n  A --> B\n  click A href \"javascript:alert(1)\"", null],
  [`graph LR\n${"A --> B\n".repeat(700)}`, null],
  [{ diagram: "flowchart TD" }, null],
])("lets through only diagrams that can be drawn: %j", (text, expected) => {
  expect(sanitizeCouncilDiagram(text)).toBe(expected);
});

it("draws the findings itself where no reviewer did", () => {
  // Seven findings are more than the chart shows, and the trap holds the characters that would
  // break a label: quotes, angle brackets and a line break.
  const seven = Array.from({ length: 7 }, (_, index) => finding(String(index), { severity: "critical", trap: 'A "quoted" <trap>\nover lines' }));
  const chart = buildFallbackFindingsFlowchart("", seven, "CRITICAL");
  // The double spaces are right: each angle bracket became a space next to one that was there
  // already.
  expect(chart).toContain('  PLAN["Plan: Reviewed Plan"]\n  PLAN --> S1["Payment"]\n  S1 --> T1["[CRITICAL] A \'quoted\'  trap  over lines"]');
  expect(chart).toContain('  READY["Resolve Critical Traps Before Build"]\n  F1 --> READY');
  expect(chart).not.toContain("S6");
  // The chart has to meet the same conditions as a reviewer's diagram, and come out unchanged.
  expect(sanitizeCouncilDiagram(chart)).toBe(chart);
  // Without findings there is no READY step, and the style of PASS is the last line.
  expect(buildFallbackFindingsFlowchart("Shop", [], "APPROVED")).toMatch(/GATE --> PASS\["APPROVED · Zero Blocking Traps"\]\n {2}style PASS fill:#064e3b,stroke:#34d399,color:#ecfdf5$/);
});
