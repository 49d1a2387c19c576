// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { CouncilTarget } from "../council-types.ts";
import { buildCouncilReviewerPrompts, reviewerContextBudgetChars } from "./council-prompts.ts";
import { buildDiffAwareReReviewBlock } from "./re-review.ts";

it("fits plan and files into what a reviewer can read, without anybody's secrets for the cloud", () => {
  // With 4096 tokens, 1365 go to the answer and 1200 to the instructions. The 1531 left, at 3.2
  // characters each, make a budget of 4899.
  const target: CouncilTarget = { id: "s", label: "Small", backend: "local_ollama", modelId: "m", contextWindowTokens: 4096, roleLens: "scale_cost", thinkingLevel: "low" };
  const build = (planMarkdown: string, more = {}) => buildCouncilReviewerPrompts({ target, planTitle: "Shop", planMarkdown, ...more });
  // The plan is cut to 3037 characters, and the file gets the 1812 that remain after the plan and
  // its notice.
  const long = build("x".repeat(50_000), { groundTruthFiles: [{ relPath: "src/a.ts", content: "y".repeat(9000) }] });
  expect(long.contextTruncatedWarning).toBe(true);
  expect(long.userPrompt).toContain("x\n\n...[Plan trimmed to fit Small context budget]...\n\n=== WORKSPACE GROUND-TRUTH FILES (CONFINED TO REPO ROOT) ===\n--- FILE: src/a.ts ---\ny");
  // The 400 leave room for headings, title and hints, which the budget doesn't count.
  expect(long.userPrompt.length).toBeLessThan(reviewerContextBudgetChars(target) + 400);
  // A file cut at 3200 characters carries its own mark and doesn't raise the warning.
  expect(build("short", { groundTruthFiles: [{ relPath: "a", content: "y".repeat(3300) }] })).toMatchObject({
    contextTruncatedWarning: false, userPrompt: expect.stringMatching(/y\n\/\* \.\.\.trimmed\.\.\. \*\/$/) as string,
  });
  const secret = "sk_live_0123456789abcdefXYZ";
  expect(build(`key ${secret}`).userPrompt).toContain(secret);
  // Plan and diff both hold the key, so each has to be cleaned.
  expect(build(`key ${secret}`, { scrubForCloud: true, reReviewDiffMarkdown: `+ ${secret}` }).userPrompt).not.toContain(secret);
});

it("tells a reviewer what has changed since the last review", () => {
  const compare = (previousPlanText: string, currentPlanText: string) =>
    buildDiffAwareReReviewBlock({ previousPlanText, currentPlanText, previousFindings: ["No rollback"], previousVersion: 3 });
  // Differences in outer spaces and line ends alone don't make a re-review.
  expect(compare("a\nb", " a\nb\n")).toEqual({ isReReview: false, diffMarkdown: "" });
  expect(compare("", "a").isReReview).toBe(false);
  // The re-indented "b" is in neither list, while "new" keeps its indentation.
  expect(compare("a\n  b\nold", "a\nb\n  new").diffMarkdown).toMatch(
    /\n\nPRIOR FLAGGED FINDINGS \(from Review v3\):\n1\. No rollback\n\nADDED \/ UPDATED PLAN LINES:\n\+ {3}new\n\nREMOVED PLAN LINES:\n- old$/,
  );
});
