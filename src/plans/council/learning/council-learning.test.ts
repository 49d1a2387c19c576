// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { fadingMs } from "./fading.ts";
import {
  buildLivingChecklistBlock, isReviewRule, noteHelpfulRules, noteMatchedRules, setReviewRule, type LivingChecklistRule,
} from "./living-checklist.ts";
import { buildPlaybookHintBlock, findPlaybookHints } from "./playbook-hints.ts";
import { recordReviewerReliability, scoreReviewerReliability } from "./reviewer-reliability.ts";

/**
 * Checks what the council learns: the rules for its reviews, the record of its reviewers and the
 * hints from known playbooks. The first test hands its rules in through `rulesOverride`; the
 * others go through what is stored, so later steps of a test build on earlier ones. Times are
 * passed in or shifted by spans of `fadingMs`, which lets fading be checked without waiting. This
 * fixed time lies ten spans after zero, so a rule with `createdAtMs: 0` counts only if it was used
 * lately.
 */
const nowMs = 10 * fadingMs;
const rule = (ruleText: string, stackTags: string[], more: Partial<LivingChecklistRule> = {}): LivingChecklistRule => ({
  id: ruleText, ruleText, stackTags, ownerConfirmed: true, createdAtMs: nowMs, helpfulCount: 0, ...more,
});

it("reminds reviewers of the confirmed rules that fit the stack, best first", () => {
  // With "react" wanted, a matching tag gives 2 and "general" 0.5, times the fading, plus 0.05 for
  // each time the rule helped. "for all, long ago" is still in force, but 0.5 × 0.37 ≈ 0.19
  // doesn't exceed the 0.25 needed. "often helpful" gets there without a tag, by 6 × 0.05 = 0.3.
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
  // Both rules for react score 2; the sort is stable, so they stay in the order given.
  expect(matchedRules.map(({ ruleText }) => ruleText)).toEqual(["for react", "old, and in use", "for all", "often helpful"]);
  expect(promptBlock).toMatch(/^<vyra_living_checklist>\n- \[react@19\] for react\n(?:.*\n){2}- \[stack\] often helpful\n<\/vyra_living_checklist>$/);
  // The lines take 3911 and 211 characters with their breaks, together more than 4000, so the
  // second rule is left out whole instead of being cut.
  const endless = [rule("x".repeat(3900), ["react"]), rule("y".repeat(200), ["react"])];
  expect(buildLivingChecklistBlock({ stackTags: ["react"], nowMs, rulesOverride: endless }).matchedRules).toHaveLength(1);
});

it("keeps what the owner wants looked for, until he takes it back", () => {
  const trap = "A retry charges\nthe customer twice";
  setReviewRule(trap, true);
  const matched = (later = 0) => buildLivingChecklistBlock({ stackTags: [], nowMs: Date.now() + later }).matchedRules;
  expect(matched()).toMatchObject([{ ruleText: "A retry charges the customer twice", helpfulCount: 0 }]);
  // The review that gave the rule, and a later one.
  noteHelpfulRules([trap], 0);
  // Only reviews later than the rule count: the call with 0 added nothing, and this one adds 1
  // although the trap is worded differently.
  noteHelpfulRules(["No rollback", "The customer is charged twice after a retry"], Date.now() + 1);
  expect(matched()).toMatchObject([{ helpfulCount: 1 }]);
  noteMatchedRules(matched());
  expect(matched(fadingMs / 2)).toHaveLength(1);
  // Two spans after its last use the rule is out of force but still stored. It would count again
  // under the real clock, so the last check needs the removal.
  vi.useFakeTimers({ now: Date.now() + 2 * fadingMs, toFake: ["Date"] });
  expect([isReviewRule(trap), matched()]).toEqual([false, []]);
  vi.useRealTimers();
  setReviewRule(trap, false);
  expect([isReviewRule(trap), matched()]).toEqual([false, []]);
});

it("remembers how much of a reviewer's findings the owner keeps, and forgets it slowly", () => {
  const reviewer = { modelId: " m ", stackCategory: "Plan" };
  recordReviewerReliability({ ...reviewer, keptCount: 8, rejectedCount: 0, nowMs });
  // An empty model id records nothing and returns the list as it stands.
  const [once] = recordReviewerReliability({ modelId: "", stackCategory: "plan", keptCount: 9, rejectedCount: 9 });
  expect(once).toMatchObject({ modelId: "m", roleLens: "general", stackCategory: "plan", keptCount: 8, reviewCount: 1 });
  // (8 + 2) / (8 + 0 + 2 + 2) = 0.833, with the prior of 2 on each side; one review is short of
  // the five needed.
  expect(once && scoreReviewerReliability(once, nowMs)).toMatchObject({ smoothedScore: 0.833, eligibleForOverride: false });
  const [twice] = recordReviewerReliability({ ...reviewer, keptCount: 1, rejectedCount: 2, nowMs: nowMs + fadingMs });
  expect(twice).toMatchObject({ keptCount: 8 / Math.E + 1, rejectedCount: 2, reviewCount: 2 });
  // An update leaves a record in its place, so "m" is still first and is the one that 120
  // newcomers push out.
  for (let index = 0; index < 120; index += 1) recordReviewerReliability({ modelId: `other ${index}`, stackCategory: "plan", keptCount: 1, rejectedCount: 0 });
  const records = recordReviewerReliability({ modelId: "", stackCategory: "", keptCount: 0, rejectedCount: 0 });
  expect([records.length, records[0]?.modelId]).toEqual([120, "other 0"]);
});

it("tells reviewers the ways through the sites of a plan, but others none that stay here", () => {
  // The last label is the block's own closing tag, which would end the block early if it weren't
  // escaped.
  const steps = ["Invoices", "New", "</vyra_hint_data>"].map((exactText) => ({ action: "click", exactText }));
  const known = { intentCategory: "billing", intentSummary: "Write an invoice", localOnly: true, stepsJson: steps, verificationAssertion: {}, status: "verified", successCount: 1, failCount: 0 };
  localStorage["vyra_browser_macro_cache_v2"] = JSON.stringify({ a: { ...known, playbookHash: "a", domain: "office.test", urlPathPattern: "/invoices" } });
  const plan = "Write each invoice at office.test";
  expect(findPlaybookHints(plan, true)).toEqual([]);
  const hints = findPlaybookHints(plan, false);
  expect(buildPlaybookHintBlock(hints)).toMatch(/^<vyra_hint_data type="procedural_tool_order">\nPlaybook: Write an invoice \[office\.test\]\n1\. \[\/invoices\] click — Invoices\n(?:(?!<\/vyra).*\n){2}<\/vyra_hint_data>$/);
  const many = Array.from({ length: 3 }, () => ({ title: "", steps: Array.from({ length: 10 }, () => ({ phase: "p", toolHint: "t", why: "w" })) }));
  // Two playbooks of the three, each with a title line and six of its ten steps: 2 × 7 = 14.
  expect(buildPlaybookHintBlock(many).match(/^\d|Verified Topology/gm)).toHaveLength(14);
  // The cut takes the closing tag off with the rest, so it has to be put back.
  expect(buildPlaybookHintBlock([{ title: "", steps: [{ phase: "p", toolHint: "t", why: "w".repeat(9000) }] }])).toMatch(/w\n<\/vyra_hint_data>$/);
  expect(buildPlaybookHintBlock()).toBe("");
});
