/*
 * Pins down how `readReviewerAnswer` copes with the many shapes of a model's reply. The first
 * table holds whole answers with the findings expected from them, in JSON, in tables and in prose.
 * The other two wrap a single verdict or score in JSON and check what is read from it.
 */
import { expect, it } from "vitest";
import { readReviewerAnswer } from "./reviewer-answer.ts";

/**
 * Reduces each finding to four fields in a fixed order, so that a row can be compared as a plain
 * list. A null result becomes undefined here, which doesn't equal the empty list of the "nowhere"
 * row.
 */
const findingsIn = (answer: string) => readReviewerAnswer(answer, { id: "x", modelId: "x", roleLens: "architecture" })
  ?.findings.map(({ severity, sectionRef, trap, concreteFix }) => [severity, sectionRef, trap, concreteFix]);
const lock = ["high", "Payment", "No lock on the row", "Lock it"];

// Prose often names no severity: the rows then expect "high" under a CRITICAL verdict and "medium"
// under WARNINGS. A missing section reads "Whole plan", a missing fix "None given."
it.each<[form: string, answer: string, findings: string[][]]>([
  ["under other names", JSON.stringify({ verdict: "WARNINGS", issues: [{ severity: "High", section: "Payment", issue: "No lock on the row", fix: "Lock it" }] }), [lock]],
  ["under a name of their own", JSON.stringify({ review: { findings: [{ severity: "high", section_ref: "Payment", trap: "No lock on the row", concrete_fix: "Lock it" }] } }), [lock]],
  ["as a list", `Here:\n\`\`\`json\n${JSON.stringify([{ severity: "high", section_ref: "Payment", trap: "No lock on the row", concrete_fix: "Lock it" }])}\n\`\`\``, [lock]],
  ["without a list, and with a list for a text", JSON.stringify({ verdict: "WARNINGS", findings: { severity: "🔴 High", section_ref: "Payment", trap: "No lock on the row", concrete_fix: ["Lock it"] } }), [lock]],
  ["nowhere", JSON.stringify({ verdict: "APPROVED", findings: ["None", { severity: "low", section_ref: "N/A", trap: "N/A" }] }), []],
  ["in a table", "VERDICT: WARNINGS\n\n| Severity | Section | Problem | Fix |\n|---|---|---|---|\n| High | Payment | No lock on the row | Lock it |", [lock]],
  [
    "in a table with bars in its cells", "VERDICT: WARNINGS\n\n| Severity | Section | Problem | Fix |\n|---|---|---|---|\n| High | Payment | `cash \\| card` isn't checked | Check it",
    [["high", "Payment", "cash | card isn't checked", "Check it"]],
  ],
  [
    "in sections", "VERDICT: CRITICAL\n\n## Payment\n\n- **No lock on the row**\n  - Fix: Lock it\n- No receipt is sent\n\n## Strengths\n\n- The steps are clear",
    [lock, ["high", "Payment", "No receipt is sent", "None given."]],
  ],
  ["beside what is praised", "VERDICT: WARNINGS\n\n**🔴 Payment:**\n- No lock on the row\n- No receipt is sent\n\n### ✅ What works well\n- The steps are clear\n\n**Strengths**\n- The order is good", [["medium", "Payment", "No lock on the row", "None given."], ["medium", "Payment", "No receipt is sent", "None given."]]],
  ["under headings", "VERDICT: WARNINGS\n\n## 1. Missing refunds\n\nNothing is said of them.\n\n**Fix:** Add a section.", [["medium", "Whole plan", "Missing refunds", "Add a section."]]],
  ["in a sentence", "VERDICT: WARNINGS\n\nThe plan forgets the refunds.", [["medium", "Whole plan", "The plan forgets the refunds.", "None given."]]],
])("reads findings that stand %s", (_, answer, findings) => {
  expect(findingsIn(answer)).toEqual(findings);
});

// Looking for single words wouldn't do: "Not approved" contains "approved", and "Approved. Nothing
// critical." contains "critical".
it.each([
  ["Rejected", "CRITICAL"], ["Not approved", "WARNINGS"], ["Approved, no changes needed", "APPROVED"], ["Approved. Nothing critical.", "APPROVED"], ["Non-blocking warnings", "WARNINGS"],
  ["Approved, minor changes needed", "WARNINGS"], ["APPROVED_WITH_CHANGES", "WARNINGS"], ["Has critical issues", "CRITICAL"], ["Clean", "APPROVED"], ["?", undefined],
])("takes the verdict %j for %s", (verdict, read) => {
  // For "?" the whole result is null, as no verdict, summary or finding is left, and the quote
  // after the key `verdict` keeps the JSON from passing for prose with "VERDICT:". The `?.` turns
  // that into the expected undefined.
  expect(readReviewerAnswer(JSON.stringify({ verdict }), { id: "x", modelId: "x" })?.verdict).toBe(read);
});

it.each([["75/100", 75], ["7.5/10", 75], [0.8, 80], [7.5, 75], [140, 100], [7, 70], ["72%", 72], ["Score: 8,5/10", 85], ["good", undefined]])("takes the score %j for %s of 100", (readiness_score, score) => {
  // The verdict matters for the score: as it reads as WARNINGS, the whole number 7 is taken for
  // seven out of ten and becomes 70.
  const answer = JSON.stringify({ verdict: "Approved with warnings", readiness_score });
  expect(readReviewerAnswer(answer, { id: "x", modelId: "x" })).toMatchObject({ verdict: "WARNINGS", ...(score !== undefined && { readinessScore: score }) });
});
