/*
 * Pins down how plans are read, ticked and summarized, with small Markdown plans as input. The
 * tables for ticking matter most: they name the one line that may change, or the reason why none
 * does. Many of them hold a second item that resembles the target, since a wrong tick would count
 * unfinished work as done.
 */
import { expect, it } from "vitest";
import { autoCheckMatchingMilestone, buildStructuredPlanSummary, extractMilestoneTags, splitChecklistLineTitle, summarizePlanProgress } from "./plan-checklist.ts";

/**
 * Holds one of each case: a done phase, a parent with mixed children, a paused item, a deferred
 * branch, an item outside all phases and a box within a code fence, which must not be read.
 */
const plan = `# Tea shop
- [x] Phase 1: Shelves
- [ ] Phase 2 — Selling
  - [X] **Milestone 4a-code**: the till
  - [/] M4b Login: with a password
  - [ ] M4c Mails, paused until the owner has a mail account
- [ ] Deferred (post-traction): Milestone 9 wholesale
  - [ ] Price lists
- [ ] Buy milk
\`\`\`
- [ ] Phase 7: an example
\`\`\``;

it.each([
  ["**Milestone 4b-live:** go live", { title: "Milestone 4b-live", rest: "go live", milestoneId: "Milestone 4b-live", isTrackedHeading: true }],
  ["Phase 2 — Billing: by card", { title: "Phase 2", rest: "Billing: by card", phaseNumber: 2, milestoneId: "Phase 2" }],
  ["M4 Login", { title: "M4 Login", rest: "", milestoneId: "", isTrackedHeading: true }],
  ["Buy milk", { title: "Buy milk", phaseNumber: null, isTrackedHeading: false }],
])("splits %j", (line, parts) => expect(splitChecklistLineTitle(line)).toMatchObject(parts));

it("gives one tag to all spellings of a milestone", () => {
  // A suffix such as "-live" yields a second, base tag. Milestones come before phases, and a
  // repeated one appears once.
  expect(extractMilestoneTags("M7 and Milestone 7, M4b-live of Phase 2")).toEqual(["milestone:7", "milestone:4b-live", "milestone_base:4b", "phase:2"]);
});

it("tells what is left, without what waits and without parents whose children speak for them", () => {
  // The workspace plan is closed by its status, so its open box doesn't count.
  const progress = summarizePlanProgress({ masterPlanMarkdown: plan, activeWorkspacePlan: { markdown: "- [ ] Paint the door", status: "Completed" } });
  expect(progress.remainingPhases).toEqual([
    expect.objectContaining({ phaseTitle: "M4b Login", status: "in_progress", parentTitle: "Phase 2", milestoneId: "M4b" }),
  ]);
  // The "Deferred" line is missing from the titles because its milestone stands after the colon:
  // the title alone has no number, so the line isn't tracked, nor is its child.
  expect(progress).toMatchObject({
    allPhasesComplete: false,
    hasPausedOrReviewBeforeLiveGate: true,
    completedPhaseTitles: ["Phase 1", "Milestone 4a-code"],
    deferredOrPausedTitles: ["M4c Mails, paused until the owner has a mail account"],
  });
  // Nothing remains here, yet nothing is done either, so the plan isn't complete.
  expect(summarizePlanProgress({ masterPlanMarkdown: "- [ ] Buy milk" })).toMatchObject({ allPhasesComplete: false, remainingPhases: [] });
});

it.each([
  [{ milestoneId: "M4b" }, "  - [x] M4b Login: with a password"],
  [{ phaseHint: "Login with a password" }, "  - [x] M4b Login: with a password"],
  [{ phaseHint: "M4c" }, "target_is_deferred_or_paused"],
  [{ phaseHint: "Phase 2" }, "parent_has_unfinished_children"],
  [{ phaseHint: "Phase 7" }, "no_matching_actionable_milestone"],
  [{ milestoneId: " " }, "missing_explicit_target"],
])("ticks for %j exactly one line or none", (target, outcome) => {
  // Windows line ends must not shift the line that is ticked.
  const { updatedMarkdown, skippedReason } = autoCheckMatchingMilestone(plan.replaceAll("\n", "\r\n"), target);
  // Compares line by line with the plan as it was, so a second changed line would fail the test,
  // too.
  const changed = updatedMarkdown.split(/\r?\n/).filter((line, index) => line !== plan.split("\n")[index]);
  expect(skippedReason ? [skippedReason] : changed).toEqual([outcome]);
  if (skippedReason) expect(changed).toEqual([]);
});

// Each row has a target that is done, waiting, still open below or itself to be ticked. For "M4b:
// the checkout page", the M4c line shares two of three keywords and scores 73, but the M4b line
// fits better and decides the outcome.
it.each([
  ["- [x] Phase 1: Shelves\n- [ ] Phase 10: Billing", "Phase 1", "no_matching_actionable_milestone"],
  ["- [x] M4b: the checkout page\n- [ ] M4c: links on the checkout page", "M4b: the checkout page", "no_matching_actionable_milestone"],
  ["- [ ] M4b: the checkout page, deferred\n- [ ] M4c: links on the checkout page", "M4b: the checkout page", "target_is_deferred_or_paused"],
  ["- [x] Step 1 Login by mail\n- [ ] Step 1 Login by mail and phone", "Step 1 Login by mail", "no_matching_actionable_milestone"],
  ["- [ ] Milestone 4: Login\n  - [x] Milestone 4 tests", "Milestone 4", undefined],
  ["- [ ] Milestone 1.1: Cart\n- [x] Milestone 1.2: Till", "Milestone 1.2: Till", "no_matching_actionable_milestone"],
  ["- [ ] Phase 1: Checkout page\n  - [ ] Card form\n- [ ] Phase 3: Links on the checkout page", "Phase 1: Checkout page", "parent_has_unfinished_children"],
])("in %j ticks for %j no other that resembles it", (markdown, phaseHint, skippedReason) => {
  expect(autoCheckMatchingMilestone(markdown, { phaseHint }).skippedReason).toBe(skippedReason);
});

// The number that stands first decides: for "M5: Mails, needs M4" the M5 item gets 120 + 80 = 200
// and the M4 item only 120.
it.each([
  ["- [ ] Milestone 1.1: Cart\n- [ ] Milestone 1.2: Till", "Milestone 1.2: Till", "Milestone 1.2"],
  ["- [ ] Phase 2: Till\n  - [ ] Phase 2.1: Card\n  - [ ] Phase 2.2: Cash", "Phase 2.2: Cash", "Phase 2.2"],
  ["- [ ] M4: Login\n- [ ] M5: Mails", "M5: Mails, needs M4", "M5"],
  ["- [ ] M4 Login (before M5)\n- [ ] M5 Mails", "M5", "M5 Mails"],
])("in %j ticks for %j the one that is meant", (markdown, phaseHint, title) => {
  expect(autoCheckMatchingMilestone(markdown, { phaseHint }).markedPhaseTitle).toBe(title);
});

it("knows the phases of a plan that has them as headings, and leaves to the owner whether such a plan is done", () => {
  // "### Tasks" stands below its phase heading and must not hide it, whereas "## Shopping" ends
  // the phases, so "Buy milk" isn't tracked.
  const headed = "## Phase 1: Setup\n- [x] Repository\n## Phase 2: Shopping cart page\n### Tasks\n- [ ] Icon on the shopping cart page\n## Phase 3 (deferred)\n### Tasks\n- [ ] Gift cards\n  - [ ] Print them\n## Shopping\n- [ ] Buy milk";
  expect(summarizePlanProgress({ masterPlanMarkdown: headed })).toMatchObject({
    remainingPhases: [{ phaseTitle: "Icon on the shopping cart page" }], completedPhaseTitles: ["Repository"], deferredOrPausedTitles: ["Gift cards", "Print them"],
  });
  // The icon's box shares all three keywords with the heading, but that doesn't show that the
  // whole phase is done.
  expect(autoCheckMatchingMilestone(headed, { phaseHint: "Phase 2: Shopping cart page" }).skippedReason).toBe("parent_has_unfinished_children");
  const { updatedMarkdown } = autoCheckMatchingMilestone(headed, { phaseHint: "Icon on the shopping cart page" });
  // All boxes that count are ticked, yet no item has a number of its own, so the gate for the
  // owner stays on.
  expect(summarizePlanProgress({ masterPlanMarkdown: updatedMarkdown })).toMatchObject({ allPhasesComplete: true, hasPausedOrReviewBeforeLiveGate: true });
});

it("overlooks no open phase that is numbered, or whose box is empty", () => {
  const numbered = "1. [x] Phase 1: Shelves\n2. [ ] Phase 2: Selling\n- [] Phase 3: Mails";
  expect(summarizePlanProgress({ masterPlanMarkdown: numbered }).remainingPhases.map(({ phaseTitle }) => phaseTitle)).toEqual(["Phase 2", "Phase 3"]);
  const signs = "☑ Phase 1: Shelves\n• [ ] Phase 2: Selling\n☐ Phase 3: Mails";
  expect(summarizePlanProgress({ masterPlanMarkdown: signs })).toMatchObject({ completedPhaseTitles: ["Phase 1"], remainingPhases: [{ phaseTitle: "Phase 2" }, { phaseTitle: "Phase 3" }] });
  expect(autoCheckMatchingMilestone(signs, { phaseHint: "Phase 3: Mails" }).updatedMarkdown).toContain("- [x] Phase 3");
  // The second tick works on the result of the first, as each call changes one line of the text it
  // is given.
  const both = autoCheckMatchingMilestone(autoCheckMatchingMilestone(numbered, { phaseHint: "Phase 2" }).updatedMarkdown, { phaseHint: "Phase 3" });
  // List markers stay as they were, and the empty box is filled.
  expect(both.updatedMarkdown).toBe("1. [x] Phase 1: Shelves\n2. [x] Phase 2: Selling\n- [x] Phase 3: Mails");
});

it("keeps the summary under its cap", () => {
  const long = Array.from({ length: 20 }, (_, index) => `- [ ] Phase ${index}: ${"x".repeat(200)}`).join("\n");
  const summary = buildStructuredPlanSummary({ masterPlanMarkdown: long, maxChars: 100 });
  // The 100 asked for is raised to 600. The first 576 characters are kept, and the note adds 25.
  expect(summary).toHaveLength(601);
  expect(summary).toMatch(/\n\.\.\.\[compact excerpt cap\]$/);
  // Six of the twenty items are listed, which leaves 14.
  expect(buildStructuredPlanSummary({ masterPlanMarkdown: long, maxChars: 4000 })).toContain("... (+14 more actionable items)");
});
