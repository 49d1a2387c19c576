// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { fadingMs } from "./fading.ts";
import {
  buildLivingChecklistBlock, isReviewRule, noteHelpfulRules, noteMatchedRules, setReviewRule, type LivingChecklistRule,
} from "./living-checklist.ts";
import { recordReviewerReliability, scoreReviewerReliability } from "./reviewer-reliability.ts";

const nowMs = 10 * fadingMs;
const rule = (ruleText: string, stackTags: string[], more: Partial<LivingChecklistRule> = {}): LivingChecklistRule => ({
  id: ruleText, ruleText, stackTags, ownerConfirmed: true, createdAtMs: nowMs, helpfulCount: 0, ...more,
});

it("reminds reviewers of the confirmed rules that fit the stack, best first", () => {
  const rulesOverride = [
    rule("for all", ["general"]),
    rule("for all, long ago", ["general"], { createdAtMs: nowMs - fadingMs * 0.99 }),
    rule("for react", ["react@19"]),
    rule("for vue", ["vue"]),
    rule("unconfirmed", ["react"], { ownerConfirmed: false }),
    rule("too old", ["react"], { createdAtMs: nowMs - fadingMs - 1 }),
    rule("old, and in use", ["react"], { createdAtMs: 0, lastMatchedAtMs: nowMs }),
    rule("often helpful", [], { helpfulCount: 6 }),
  ];
  const { matchedRules, promptBlock } = buildLivingChecklistBlock({ stackTags: [" React "], nowMs, rulesOverride });
  expect(matchedRules.map(({ ruleText }) => ruleText)).toEqual(["for react", "old, and in use", "for all", "often helpful"]);
  expect(promptBlock).toMatch(/^<vyra_living_checklist>\n- \[react@19\] for react\n(?:.*\n){2}- \[stack\] often helpful\n<\/vyra_living_checklist>$/);
  const endless = [rule("x".repeat(1500), ["react"]), rule("y".repeat(200), ["react"])];
  expect(buildLivingChecklistBlock({ stackTags: ["react"], nowMs, rulesOverride: endless }).matchedRules).toHaveLength(1);
});

it("keeps what the owner wants looked for, until he takes it back", () => {
  const trap = "A retry charges\nthe customer twice";
  setReviewRule(trap, true);
  const matched = (later = 0) => buildLivingChecklistBlock({ stackTags: [], nowMs: Date.now() + later }).matchedRules;
  expect(matched()).toMatchObject([{ ruleText: "A retry charges the customer twice", helpfulCount: 0 }]);
  // The review that gave the rule, and a later one.
  noteHelpfulRules([trap], 0);
  noteHelpfulRules(["No rollback", "The customer is charged twice after a retry"], Date.now() + 1);
  expect(matched()).toMatchObject([{ helpfulCount: 1 }]);
  noteMatchedRules(matched());
  expect(matched(fadingMs / 2)).toHaveLength(1);
  setReviewRule(trap, false);
  expect([isReviewRule(trap), matched()]).toEqual([false, []]);
});

it("remembers how much of a reviewer's findings the owner keeps, and forgets it slowly", () => {
  const reviewer = { modelId: " m ", stackCategory: "Plan" };
  recordReviewerReliability({ ...reviewer, keptCount: 8, rejectedCount: 0, nowMs });
  const [once] = recordReviewerReliability({ modelId: "", stackCategory: "plan", keptCount: 9, rejectedCount: 9 });
  expect(once).toMatchObject({ modelId: "m", roleLens: "general", stackCategory: "plan", keptCount: 8, reviewCount: 1 });
  expect(once && scoreReviewerReliability(once, nowMs)).toMatchObject({ smoothedScore: 0.833, eligibleForOverride: false });
  const [twice] = recordReviewerReliability({ ...reviewer, keptCount: 1, rejectedCount: 2, nowMs: nowMs + fadingMs });
  expect(twice).toMatchObject({ keptCount: 8 / Math.E + 1, rejectedCount: 2, reviewCount: 2 });
  for (let index = 0; index < 120; index += 1) recordReviewerReliability({ modelId: `other ${index}`, stackCategory: "plan", keptCount: 1, rejectedCount: 0 });
  const records = recordReviewerReliability({ modelId: "", stackCategory: "", keptCount: 0, rejectedCount: 0 });
  expect([records.length, records[0]?.modelId]).toEqual([120, "other 0"]);
});
