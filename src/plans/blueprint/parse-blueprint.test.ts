/*
 * Feeds short plan texts and hand-made checklists through the parser, the checkbox writer, the
 * carrying over of ticks and the risk rating, and compares what comes back. One sample text serves
 * both reading and writing, so a change to it shifts the expected values of both tests. The tables
 * below hold one case per row, with the name or input first and the expected outcome last.
 * Checklists are built by one helper, whose ids have the same form as the parser's.
 */
import { describe, expect, it } from "vitest";
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { isQuick } from "../../../tests/is-quick.ts";
import { parseBlueprintMarkdown, rewritePlanCheckboxes } from "./parse-blueprint.ts";
import { ratePlanRiskGate } from "./plan-risk-gate.ts";
import { carryOverChecklistProgress } from "./same-steps.ts";

/**
 * Each line is here for one rule of the reader. "- short" has fewer than 12 characters and the
 * [NEW] line starts with an impact mark, so neither becomes a bullet. The [DELETE] between the
 * fences isn't counted, which leaves deleteCount at 0. Five # signs make no heading, so "Ship it"
 * still belongs to Phase 1. The line with npm test opens no fence, since its backticks close
 * again; otherwise "Ship it" would be read as code. The last box has no label and is no step.
 */
const checkout = `# **Checkout** in \`Next\`\r
- **Fast**: pays in one click, on \`every\` phone\r
- short\r
- [NEW] \`src/pay.ts\` takes the money\r
## Phase 1\r
- [x] Build   it\r
  1. [/] Try it [MODIFY]\r
+ [?] Not a step, only a question\r
\`\`\`ts\r
- [ ] code [DELETE]\r
\`\`\`\r
##### Fifth level\r
\`\`\`npm test\`\`\`\r
* [ ] Ship it\r
- [ ] `;

describe("a plan's text", () => {
  it("is read", () => {
    expect(parseBlueprintMarkdown(checkout)).toEqual({
      title: "Checkout in Next",
      topBullets: ["Fast: pays in one click, on every phone"],
      checklist: [step(1, "Build it", "done"), step(2, "Try it [MODIFY]", "in_progress"), step(3, "Ship it", "pending")],
      fileImpactCounts: { newCount: 1, modifyCount: 1, deleteCount: 0 },
    });
  });

  // The columns are text, title hint, title and bullets. None of these texts has a bullet that
  // qualifies, so the fallback is at work: a plain sentence of 18 characters or more wins, else
  // the label of the next open step. "### Too low" gives no title because only levels 1 and 2 do.
  // In the last row the diagram and the table row are passed over, and the sentence loses its
  // asterisks.
  it.each([
    ["", "", "Implementation Blueprint", []],
    ["### Too low\n- [ ] Paint the whole fence", " Fence ", "Fence", ["Paint the whole fence"]],
    ["- [MODIFY] `src/pay.ts`\n- [ ] Charge the card", "", "Implementation Blueprint", ["Charge the card"]],
    ["```mermaid\nflowchart LR; one --> two\n```\n| a table, which is long |\nThe **fence** gets a new colour.", "", "Implementation Blueprint", ["The fence gets a new colour."]],
  ])("sums up %j", (markdown, hint, title, topBullets) => {
    expect(parseBlueprintMarkdown(markdown, hint)).toMatchObject({ title, topBullets });
  });

  it("takes the status of its steps, as far as there are any", () => {
    // Two statuses meet three steps. They are matched by position, so the empty labels don't
    // matter, and "Ship it" keeps its box. The carriage returns are gone afterwards because the
    // lines are joined with "\n" alone.
    const written = rewritePlanCheckboxes(checkout, [step(1, "", "pending"), step(2, "", "done")]);
    expect(written).toBe(checkout.replaceAll("\r", "").replace("[x]", "[ ]").replace("[/]", "[x]"));
  });

  it("is read quickly whatever it holds", () => {
    // Each part is repeated to about 200,000 characters, to catch a pattern whose time grows much
    // faster than its input. The part is passed as the message, so a failure tells which one was
    // slow.
    for (const part of ["# ", "- [ ] ", "`", "- [x] a ", "1", "**", " "]) {
      expect(isQuick(() => parseBlueprintMarkdown(part.repeat(200_000 / part.length))), part).toBe(true);
    }
  });
});

// A row holds its name, the previous checklist, the new checklist and the statuses expected for
// the new one. In "of the same phase", the steps of One and Two pair with their namesakes; nothing
// is left over for Three, which stays pending.
it.each<[string, PlanChecklistItem[], PlanChecklistItem[], string[]]>([
  ["under another wording", [step(3, "(plan_step_3) Add Login Page!", "done")], [step(1, "add login page", "pending", "Other")], ["done"]],
  ["but not what is begun", [step(1, "a", "done"), step(2, "b", "in_progress")], [step(1, "a", "in_progress"), step(2, "b", "pending")], ["in_progress", "pending"]],
  [
    "of the same phase",
    [step(1, "Test", "pending", "One"), step(2, "Test", "done", "Two")],
    [step(1, "Test", "pending", "One"), step(2, "Test", "pending", "Two"), step(3, "Test", "pending", "Three")],
    ["pending", "done", "pending"],
  ],
  [
    "in phases with new names", [step(1, "Test", "done", "One"), step(2, "Test", "pending", "Two")],
    [step(1, "Test", "pending", "First"), step(2, "Test", "pending", "Second")], ["done", "pending"],
  ],
  [
    "in phases with new numbers", [step(1, "Test", "done", "Phase 1: Build")],
    [step(1, "Test", "pending", "Phase 1: Draw"), step(2, "Test", "pending", "Phase 2: Build")], ["pending", "done"],
  ],
  ["but ticks nothing in a phase that is new", [step(1, "Test", "done", "One")], [step(1, "Test", "pending", "One"), step(2, "Test", "pending", "Two")], ["done", "pending"]],
  ["but not into the next month", [step(1, "Pay the rent", "done", "December")], [step(1, "Pay the rent", "pending", "January")], ["pending"]],
  ["nor into the next week or day", [step(1, "a", "done", "Week 53"), step(2, "b", "done", "2026-12-31")], [step(1, "a", "pending", "Week 1"), step(2, "b", "pending", "2027-01-01")], ["pending", "pending"]],
  ["to a later date", [step(1, "Order", "done", "Launch, 31 December")], [step(1, "Order", "pending", "Launch, 4 January")], ["done"]],
  ["where a version says more of a step", [step(1, "Compare providers", "done"), step(2, "Order cups (500)", "done")], [step(1, "Compare providers: price, support", "pending"), step(2, "Order cups", "pending")], ["done", "done"]],
  ["but not between steps that only begin alike", [step(1, "Test: cart", "done"), step(2, "Paint", "done")], [step(1, "Test: blog", "pending"), step(2, "Paint: door", "pending"), step(3, "Paint: wall", "pending")], ["pending", "pending", "pending"]],
  ["in any script", [step(1, "Тест", "done"), step(2, "🎉", "done")], [step(1, "Тест", "pending"), step(2, "План", "pending"), step(3, "🚀", "pending")], ["done", "pending", "pending"]],
])("carries over progress %s", (_, previous, checklist, statuses) => {
  // The new checklist goes in first, the reverse of the order in the rows.
  expect(carryOverChecklistProgress(checklist, previous).map(({ status }) => status)).toEqual(statuses);
});

// The columns are text, gate mode, prior approval, expected tier and expected need for approval.
// Two [MODIFY] lines reach the limit of two, while a single [DELETE] is enough alone. "Drop the
// users table" matches with two words between verb and noun; "delete button to the table" doesn't,
// as "button" may not stand between them. "payrolls" is no match for "payroll".
it.each([
  ["- [NEW] `a.ts`", undefined, false, "low", false],
  ["- [modify] `a.ts`\n- [MODIFY] `b.ts`", undefined, false, "elevated", true],
  ["- [DELETE] `a.ts`", "auto_execute", false, "elevated", false],
  ["Then run the Payroll", "smart_gate", false, "elevated", true],
  ["Then run the payroll", "plan_first", true, "elevated", false],
  ["DROP\n  TABLE users", "", false, "elevated", true],
  ["Drop the users table", "smart_gate", false, "elevated", true],
  ["Add a delete button to the table", "smart_gate", false, "low", false],
  ["Deploy the shop to production", "smart_gate", false, "elevated", true],
  ["Write about immigration and payrolls", "plan_first", false, "low", true],
])("rates the risk of %j under %s", (markdown, gateMode, explicitlyApproved, riskTier, requiresApproval) => {
  expect(ratePlanRiskGate({ markdown, gateMode, explicitlyApproved })).toEqual({ riskTier, requiresApproval });
});

/**
 * The default phase equals the heading "Phase 1" in the sample text, and puts steps built without
 * a phase into the same one.
 */
function step(number: number, label: string, status: PlanChecklistItem["status"], phase = "Phase 1"): PlanChecklistItem {
  return { id: `plan_step_${number}`, phase, label, status };
}
