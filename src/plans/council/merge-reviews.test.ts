// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { CouncilLeg, CouncilLegResult } from "./council-types.ts";
import { mergeReviews } from "./merge-reviews.ts";
import { readReviewerAnswer } from "./seats/reviewer-answer.ts";

/**
 * Follows reviewers' answers from raw text to one joint review. `readReviewerAnswer` has to get
 * the same result from clean JSON, from JSON with words around it and from slightly broken JSON,
 * and null where there is no review to read. `mergeReviews` joins the results of several seats;
 * its tests settle which findings count as one, whose id stays and what verdict and score come
 * out. They build their results by hand, so they don't depend on how answers are read.
 */
const seat = { id: "byok:claude", modelId: "claude", roleLens: "security_dlp" } as const;
/**
 * Little of this may pass unchanged: "140" is held to 100, "pie" is no diagram to keep, 3 and "?"
 * have the wrong type, "awful" falls back to medium, and a finding without a trap is dropped.
 */
const whole = {
  verdict: "critical", readiness_score: "140", summary: "No.", mermaid_diagram: "pie", strengths: ["Short", 3],
  comparison_table: [{ aspect: "Queue", current_plan: "none" }, "?"],
  findings: [
    { severity: "HIGH", section_ref: "Payment", trap: "Charges twice, \"always\"", concrete_fix: "Use a key", code_or_spec_snippet: "```ts\nkey\n```" },
    { severity: "awful", trap: "Loses orders" },
    { severity: "low" },
  ],
};

// The last row puts a raw line break inside a string and commas before closing brackets, both of
// which `JSON.parse` rejects.
it.each([
  ["as it was asked for", JSON.stringify(whole)],
  ["with words around it", `VERDICT: CRITICAL\n\`\`\`json\n${JSON.stringify(whole, null, 2)}\n\`\`\`\nGood luck`],
  ["with stray commas and line breaks", JSON.stringify(whole).replace("No.", "\nNo.").replace(/\]\}$/, ",],}")],
])("reads an answer %s", (_, answer) => {
  // `toMatchObject` also compares the length of arrays, so listing two findings shows that the
  // third is gone.
  expect(readReviewerAnswer(answer, seat)).toMatchObject({
    targetId: "byok:claude", verdict: "CRITICAL", readinessScore: 100, mermaidDiagram: undefined, strengths: ["Short"],
    comparisonRows: [{ aspect: "Queue", currentPlan: "none", recommended: "" }],
    findings: [{ severity: "high", trap: 'Charges twice, "always"', codeOrSpecSnippet: "key" }, { severity: "medium", sectionRef: "Whole plan" }],
  });
});

it("keeps what is whole of an answer that was cut off, reads a critique in prose, and takes nothing else for a review", () => {
  const answer = JSON.stringify(whole);
  // The cut falls inside the second finding's trap, so only the first finding is whole.
  const cutOff = answer.slice(0, answer.indexOf("Loses"));
  expect(readReviewerAnswer(cutOff, seat)).toMatchObject({ summary: "No.", findings: [{ concreteFix: "Use a key" }] });
  const prose = "## VERDICT: WARNINGS\n\n- Payments that fail are charged twice";
  expect(readReviewerAnswer(prose, seat)).toMatchObject({
    verdict: "WARNINGS", logicBlueprintMarkdown: prose, findings: [{ severity: "medium", trap: "Payments that fail are charged twice" }],
  });
  // Praise without a critique, an empty object and an answer that stops before its first finding
  // must all give null, not an empty review.
  for (const nothing of ["", "I like this plan.", "{}", '{"findings":']) expect(readReviewerAnswer(nothing, seat)).toBeNull();
});

it("makes one review of several, and keeps the ids of findings when another answer comes in", () => {
  const result = (targetId: string, more: Partial<CouncilLegResult>): CouncilLegResult => ({
    targetId, modelId: targetId, roleLens: "architecture", comparisonRows: [], strengths: [], findings: [], ...more,
  });
  const finding = (id: string, severity: "critical" | "medium" | "low", sectionRef: string, trap: string, concreteFix = "Give each order a key") => ({
    id, severity, sectionRef, trap, agreementRatioLabel: "", concreteFix,
  });
  const one = result("one", {
    verdict: "WARNINGS", readinessScore: 70, summary: "Fine.",
    findings: [finding("1a", "low", "Logging", "Logs grow for ever"), finding("1b", "medium", "Payment step", "The customer is charged twice after a retry")],
  });
  const two = result("two", {
    readinessScore: 41,
    findings: [finding("2a", "critical", "3. Payment", "A retry charges the customer twice", "Ask the bank first"), finding("2b", "low", "Payment step", "No receipt is sent")],
  });
  // The upper-case labels show that the brief and the notes name a reviewer by the label of his
  // leg, not by his id.
  const legs: CouncilLeg[] = ["one", "two"].map((id) => ({ targetId: id, label: id.toUpperCase(), modelId: id, roleLens: "architecture", status: "done" }));
  const run = { planTitle: "Shop", planSlug: "plan_1", legs };
  // There are two legs but one result, and the label says "1 of 1": it counts the answers that are
  // in. The medium finding moves ahead of the low one.
  expect(mergeReviews(run, [one])).toMatchObject({ verdict: "WARNINGS", findings: [{ id: "1b", agreementRatioLabel: "1 of 1 reviewer" }, { id: "1a" }] });
  const both = mergeReviews(run, [one, two]);
  // (70 + 41) / 2 = 55.5 is rounded to 56. Neither result has the verdict CRITICAL; it comes with
  // the critical finding of the second.
  expect(both).toMatchObject({ verdict: "CRITICAL", readinessScore: 56, executiveBrief: "**ONE:** Fine." });
  // 2a joins 1b and takes its id, since the owner's rejections are kept by finding id and would be
  // lost if it changed. 2b names the same section as 1b but another trap, so it stays apart.
  expect(both.findings.map(({ id }) => id)).toEqual(["1b", "1a", "2b"]);
  expect(both.findings[0]).toMatchObject({
    severity: "critical", agreementRatioLabel: "2 of 2 reviewers", disagreementNote: "ONE rates it medium. TWO would fix it so: Ask the bank first",
  });
  // Neither result brings a diagram, so the merge has to draw one itself.
  expect(both.mermaidDiagram).toContain("flowchart TD");
});

// Section and severity are the same throughout, so the wording of the traps alone decides. The
// first four pairs share most of their words and differ in the one thing that matters; the last
// two say the same in another order or with words added. German and French pairs keep the
// comparison from leaning on English filler words.
it.each([
  ["The refunds are missing", "The taxes are missing", 2],
  ["No index on the orders table", "No lock on the orders table", 2],
  ["Für die Kundendaten fehlt ein Backup", "Für die Startseite fehlt ein Impressum", 2],
  ["Il manque une vérification du stock", "Il manque une vérification du paiement", 2],
  ["Eine Wiederholung belastet den Kunden doppelt", "Der Kunde wird nach einer Wiederholung doppelt belastet", 1],
  ["The payment webhook is not verified", "The signature of the payment webhook is never verified", 1],
])("%j and %j, both of the payment, are so many findings: %i", (one, other, count) => {
  const results = [one, other].map((trap, index): CouncilLegResult => ({
    targetId: `${index}`, modelId: "m", roleLens: "architecture", comparisonRows: [], strengths: [],
    findings: [{ id: `${index}`, severity: "high", sectionRef: "Payment", trap, agreementRatioLabel: "", concreteFix: "" }],
  }));
  expect(mergeReviews({ planTitle: "Shop", planSlug: "plan_1", legs: [] }, results).findings).toHaveLength(count);
});
