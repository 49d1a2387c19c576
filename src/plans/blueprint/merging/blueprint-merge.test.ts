/*
 * Pins down what may change when a plan is rewritten, patched in single places or merged with
 * another plan. Most tests pass whole markdown texts in and compare the whole text that comes out,
 * so blank lines, order and the last line break count too. The later tests go below that level, to
 * the tables and data models of one section, the pinned rules, the slots of headings and the
 * sentence made from a receipt. The tests share constants but no state, and can run in any order.
 */
import { expect, it } from "vitest";
import type { PlanUpdateReceipt } from "#common/plans/plan-record.ts";
import { classifySectionSlot } from "../blueprint-sections.ts";
import { applyPlanSectionOperations, formatPlanUpdateReceipt, mergeBlueprintMarkdown, mergeTwoPlans } from "./blueprint-merge.ts";
import { patchBlueprint } from "./patch-sections.ts";
import { applyPinnedInvariants, derivePinnedInvariants } from "./pinned-invariants.ts";
import { restoreLostSectionDetails } from "./section-details.ts";

/**
 * Spread into the requests. No rules are pinned, so that what changes in the text comes from the
 * merging alone.
 */
const base = { baseVersion: 1, pinnedInvariants: [] };

/**
 * Several tests derive their expected text from this one with `replace`, which does nothing when
 * its search text isn't found. Whoever rewords the plan must reword those search texts as well.
 */
const head = `# New checkout

One page instead of three.

## 1. System Architecture & Data-Flow Map

\`\`\`mermaid
flowchart TD
  Cart --> Pay
\`\`\`

## 2. Files to modify

- [MODIFY] \`src/cart.ts\`
- [NEW] \`src/pay.ts\`

| Table | Use |
| --- | --- |
| orders | one a cart |
| refunds | one an order |

## Phased Execution Checklist

- [x] Write the cart
- [ ] Run the tests

## Risks

The old page is linked from mails.
`;

// The new text leaves out the introduction, three sections, one table row and one file, and it
// ends in code that is never closed.
it("gives a plan back what its new text has forgotten", () => {
  const { markdown, title, receipt } = mergeBlueprintMarkdown({
    ...base,
    originalMarkdown: head,
    stagedMarkdown: `# Checkout

## 1. Files to modify

- [MODIFY] \`src/cart.ts\`: keep the guest's basket

| Table | Use |
| --- | --- |
| orders | one a guest |

## Rollback

\`\`\`sh
git revert HEAD`,
  });
  expect(title).toBe("Checkout");
  // The new heading is taken as written, so two sections now bear the number 1: nothing is
  // renumbered. The "refunds" row returns to the end of its table, the line for `src/pay.ts` comes
  // behind the table, and the open code gets its closing fence.
  expect(markdown).toBe(`# Checkout

One page instead of three.

## 1. System Architecture & Data-Flow Map

\`\`\`mermaid
flowchart TD
  Cart --> Pay
\`\`\`

## 1. Files to modify

- [MODIFY] \`src/cart.ts\`: keep the guest's basket

| Table | Use |
| --- | --- |
| orders | one a guest |
| refunds | one an order |

- [NEW] \`src/pay.ts\`

## Phased Execution Checklist

- [x] Write the cart
- [ ] Run the tests

## Risks

The old page is linked from mails.

## Rollback

\`\`\`sh
git revert HEAD
\`\`\`
`);
  // The 2 restored details are the "refunds" row and the line for `src/pay.ts`. The 3 preserved
  // sections are the ones listed as restored. The diagram came back as it was, so it counts as
  // unchanged.
  expect(receipt).toEqual({
    baseVersion: 1,
    addedSections: ["Rollback"],
    updatedSections: ["1. Files to modify"],
    autoRestoredSections: ["1. System Architecture & Data-Flow Map", "Phased Execution Checklist", "Risks"],
    restoredDetailsCount: 2,
    preservedSectionsCount: 3,
    mermaidUpdated: false,
    mermaidStatus: "unchanged",
    checklistAddedCount: 0,
    modeUsed: "reconciled_full",
  });
});

// The two rows differ in the dot. "3 May" keeps its number as part of the section's key, but "3.
// Mai" loses it like a section number, which leaves "mai" for all three days. They must be kept
// apart all the same.
it.each([["1 May", "2 May", "3 May"], ["1. Mai", "2. Mai", "3. Mai"]])("adds a day to a plan by days: %s", (...days) => {
  const [first, second, third] = days.map((day) => `## ${day}\n\nWork of ${day}\n`);
  // The new text holds the third day alone, so the first two can only come from the old plan.
  const { markdown } = mergeBlueprintMarkdown({ ...base, originalMarkdown: `${first}\n${second}`, stagedMarkdown: third ?? "" });
  expect(days.map((day) => markdown.includes(`Work of ${day}`))).toEqual([true, true, true]);
});

// The last value is the number of checkboxes in the result. The old plan has 3, so 3 means that
// "Steps" was recognised in its new place, and 4 that it came back with its two steps beside the
// two under "Mails".
it.each([
  ["under another name", "## Tasks\n\n1. [ ] Write the cart\n2. [ ] Run the tests\n\n## Mails\n\n- [ ] Run the tests\n", 3],
  ["in several", "## Build\n\n- [ ] Write the cart\n\n## Check\n\n- [ ] Run the tests\n\n## Mails\n\n- [ ] Run the tests\n", 3],
  ["not at all", "## Mails\n\n- [ ] Run the tests\n- [ ] Write the cart\n", 4],
])("a section that stands in the new text %s comes back only where something is missing", (_, stagedMarkdown, steps) => {
  // "Run the tests" stands in both sections on purpose: finding it under "Mails" doesn't prove
  // that "Steps" is still there.
  const originalMarkdown = "## Steps\n\n- [x] Write the cart\n- [ ] Run the tests\n\n## Mails\n\n- [ ] Run the tests\n";
  const { markdown } = mergeBlueprintMarkdown({ ...base, originalMarkdown, stagedMarkdown });
  expect(markdown.match(/\[[ x]\]/g)).toHaveLength(steps);
});

// A rewritten plan may insert a phase and move the others on by one. Its text must then come out
// unchanged, without the old "Phase 1: Build" and "Phase 2: Launch" beside their moved selves.
it("knows phases again that have got another number", () => {
  const originalMarkdown = "# Shop\n\n## Phase 1: Build\n\n- [x] Write the cart\n\n## Phase 2: Launch\n\n- [ ] Tell everyone\n";
  const stagedMarkdown = "# Shop\n\n## Phase 1: Draw\n\n- [ ] Sketch it\n\n## 2. Build\n\n- [x] Write the cart\n\n## Phase 3: Launch\n\n- [ ] Tell the press\n";
  expect(mergeBlueprintMarkdown({ ...base, originalMarkdown, stagedMarkdown }).markdown).toBe(stagedMarkdown);
  // A single change is read more strictly than a rewritten plan: here "Phase 3: Launch" isn't
  // "Phase 2: Launch" moved on, but a new section at the end.
  const operations = [{ heading: "Phase 3: Launch", content: "- [ ] Tell the press" }];
  expect(applyPlanSectionOperations({ ...base, originalMarkdown, operations }).markdown).toBe(`${originalMarkdown}\n## Phase 3: Launch\n\n- [ ] Tell the press\n`);
});

// Each row gives the old headings, the written ones and those expected after the merge. With
// "Phase 3: Build" alone, both old phases stay and there are three. With first numbers put before
// "Build" and "Launch", there are two and not four.
it.each([
  ["by a further one", ["Phase 1: Build", "Phase 2: Launch"], ["Phase 3: Build"], ["Phase 3: Build", "Phase 1: Build", "Phase 2: Launch"]],
  ["by two", ["Phase 1: Build", "Phase 2: Launch"], ["Phase 3: Build", "Phase 4: Launch"], ["Phase 1: Build", "Phase 2: Launch", "Phase 3: Build", "Phase 4: Launch"]],
  ["and are numbered without a mark", ["1 Build", "2 Launch"], ["1 Draw", "2 Build", "3 Launch"], ["1 Draw", "2 Build", "3 Launch"]],
  ["and get their first numbers", ["Build", "Launch"], ["Phase 1: Build", "Phase 2: Launch"], ["Phase 1: Build", "Phase 2: Launch"]],
])("loses and doubles no phases that grow %s", (_, old, written, merged) => {
  const planOf = (headings: string[], words: string) => headings.map((heading) => `## ${heading}\n\n${words}\n`).join("\n");
  const { markdown } = mergeBlueprintMarkdown({ ...base, originalMarkdown: planOf(old, "Old"), stagedMarkdown: planOf(written, "New") });
  // Both lists are sorted, so this test says nothing about the order of the sections. It catches a
  // heading that is lost or stands twice.
  expect([...markdown.matchAll(/^## (.*)/gm)].map(([, heading]) => heading).toSorted()).toEqual(merged.toSorted());
});

// In such a plan the level-3 headings act as its sections, and the result has to come back on a
// fitting level.
it("knows the sections of a plan without the second level", () => {
  const originalMarkdown = "# Shop\n\n### Build\n\n- [x] Write the cart\n\n### Check\n\n- [ ] Run the tests\n";
  const merge = (stagedMarkdown: string) => mergeBlueprintMarkdown({ ...base, originalMarkdown, stagedMarkdown }).markdown;
  expect(merge("### Check\n\n- [ ] Run all tests\n")).toBe(originalMarkdown.replace("the tests", "all tests"));
  // When the new text uses level 2, the whole plan moves up to it, including "Build", which the
  // new text doesn't mention.
  expect(merge("## Check\n\n- [ ] Run all tests\n")).toBe(originalMarkdown.replace("the tests", "all tests").replaceAll("###", "##"));
  // The content may repeat the heading or leave it out. Neither way may double the heading or
  // change its level.
  for (const content of ["- [ ] Run all tests", "### Check\n\n- [ ] Run all tests"]) {
    const operations = [{ heading: "Check", content }];
    expect(applyPlanSectionOperations({ ...base, originalMarkdown, operations }).markdown).toBe(originalMarkdown.replace("the tests", "all tests"));
  }
});

// A mere note that nothing has changed must not replace the section's text, whether it is in
// another language, an ellipsis or an HTML comment.
it.each(["(unchanged)", "*[wie bisher]*", "…", "<!-- same -->"])("keeps a section for which only %s was written", (text) => {
  const stagedMarkdown = head.replace("The old page is linked from mails.", text);
  expect(mergeBlueprintMarkdown({ ...base, originalMarkdown: head, stagedMarkdown }).markdown).toBe(head);
});

it("lets go of sections only when it may", () => {
  const request = { ...base, originalMarkdown: head, stagedMarkdown: "## Risks\n\nNone." };
  // With removals allowed, the introduction goes along with the other sections. The title stays,
  // as the new text brings none of its own.
  expect(mergeBlueprintMarkdown({ ...request, allowSectionRemovals: true }).markdown).toBe("# New checkout\n\n## Risks\n\nNone.\n");
  // An empty text is no wish to empty the plan: it comes back word for word.
  expect(mergeBlueprintMarkdown({ ...request, stagedMarkdown: "" }).markdown).toBe(head);
});

it("changes single sections, steps and the diagram, and leaves the rest word for word", () => {
  // The four updates cover four cases: a step by its number, a number with words in other letters,
  // words that fit no step, and a number past the end. The third adds a step and the fourth does
  // nothing. Numbers begin at 1.
  const { markdown, receipt } = applyPlanSectionOperations({
    ...base,
    originalMarkdown: head,
    operations: [
      { heading: "### Risks", content: "## Risks\n\nNone." },
      { heading: "Rollback", content: "Take the flag back." },
    ],
    mermaidDiagram: "flowchart TD\n  Cart --> Pay[Pay (card)]",
    checklistUpdates: [
      { label: "plan_step_1", status: "pending" },
      { label: "(plan_step_2) run the tests!", status: "in_progress" },
      { label: "Tell the shop", status: "done" },
      { label: "plan_step_9", status: "done" },
    ],
  });
  // The label with parentheses gets quotes, and the bare diagram goes into the existing code
  // block. "Risks" has its heading once although the content repeats it. A ticked step can also be
  // opened again, as "Write the cart" shows.
  expect(markdown).toBe(
    head
      .replace("--> Pay", '--> Pay["Pay (card)"]')
      .replace("- [x] Write the cart\n- [ ] Run the tests", "- [ ] Write the cart\n- [~] Run the tests\n- [x] Tell the shop")
      .replace("The old page is linked from mails.", "None.\n\n## Rollback\n\nTake the flag back."),
  );
  // The old plan has four sections. Three have changed, which leaves "2. Files to modify" as the 1
  // section as before.
  expect(formatPlanUpdateReceipt(receipt)).toBe(
    "New: Rollback • Changed: 1. System Architecture & Data-Flow Map, Phased Execution Checklist, Risks" +
      " • The drawing is new • 1 more step • 1 section as before",
  );
});

// Both headings fall into the slot of checklists. "Phase 2" against "Phase 1" makes them two
// sections, while "Implementation checklist" names no phase and so means the one that is there.
it.each([
  ["Phase 2 Execution Checklist", "## Phase 1 Execution Checklist\n\n- [x] Old\n\n## Phase 2 Execution Checklist\n\n- [ ] New\n"],
  ["Implementation checklist", "## Phase 1 Execution Checklist\n\n- [ ] New\n"],
])("writes %s into its own section", (heading, markdown) => {
  const originalMarkdown = "## Phase 1 Execution Checklist\n\n- [x] Old\n";
  // The content brings a heading that differs from the one asked for. It must not show up in the
  // result.
  const operations = [{ heading, content: "## The checklist\n\n- [ ] New" }];
  expect(applyPlanSectionOperations({ ...base, originalMarkdown, operations }).markdown).toBe(markdown);
});

// Starting from nothing, the diagram and the steps get sections under the studio's own headings,
// the diagram first and the steps last. A diagram that already stands in a code block isn't
// wrapped again.
it("makes a plan of single changes", () =>
  expect(patchBlueprint("", {
    newTitle: "Tea",
    operations: [{ heading: "Risks", content: "## Risks\n\nNone." }],
    mermaidDiagram: "```mermaid\nflowchart TD\nA --> B\n```",
    checklistUpdates: [{ label: "Boil water", status: "in_progress" }],
  })).toBe(
    "# Tea\n\n## 1. System Architecture & Data-Flow Map\n\n```mermaid\nflowchart TD\nA --> B\n```\n\n" +
      "## Risks\n\nNone.\n\n## Phased Execution Checklist\n\n- [~] Boil water",
  ));

// The number is the place of the section that takes the new text. 2 is one past the given
// headings, which means a new section at the end: "Launch" fits two phases equally well, and
// "Phase 3" fits none.
it.each([
  ["Phase 2", ["Phase 1: Build", "Phase 2: Launch"], 1], ["Launch", ["Phase 1: Build", "Phase 2: Launch"], 1], ["Day 1", ["Day 1: Paris", "Day 2: Rome"], 0],
  ["Launch", ["Phase 1: Launch", "Phase 2: Launch"], 2], ["Phase 3", ["Phase 1: Build", "Phase 2: Launch"], 2],
])("writes into the section that %s is short for, of %j", (heading, headings, place) => {
  // Builds both the plan before and the plan expected. -1 marks no section as changed and leaves
  // the asked heading out. 2 stretches the slice to three, so the asked heading is added with
  // "New" under it.
  const sectionsWith = (changed: number) => [...headings, heading].slice(0, Math.max(headings.length, changed + 1)).map((title, index) => `## ${title}\n\n${index === changed ? "New" : "Old"}\n`).join("\n");
  const { markdown } = applyPlanSectionOperations({ ...base, originalMarkdown: sectionsWith(-1), operations: [{ heading, content: "New" }] });
  expect(markdown).toBe(sectionsWith(place));
});

// The heading asked for is a level-3 one inside "To do". Its neighbour and the next section must
// stay untouched.
it.each([
  ["Next week", "- [ ] Print\n- Tell Ben", "### This week\n\n- [x] Ask\n\n### Next week\n\n- [ ] Print\n- Tell Ben"],
  ["### This week", "### This week\n\n- Ask\n- Call", "### This week\n\n- [x] Ask\n- [ ] Call\n\n### Next week\n\n- [ ] Print"],
  ["This week", "", "### Next week\n\n- [ ] Print"],
])("changes a part of a section by its smaller heading, %s", (heading, content, body) => {
  const planWith = (steps: string) => `# Menu\n\n## To do\n\n${steps}\n\n## Mains\n\nFish\n`;
  const originalMarkdown = planWith("### This week\n\n- [x] Ask\n\n### Next week\n\n- [ ] Print");
  // Empty content takes the part out, which is allowed in that row alone: `!content` is true just
  // for the empty string.
  const { markdown } = applyPlanSectionOperations({ ...base, originalMarkdown, operations: [{ heading, content }], allowSectionRemovals: !content });
  // Whoever saves the plan ticks again what was done.
  expect(markdown.replace("- [ ] Ask", "- [x] Ask")).toBe(planWith(body));
});

// In the first row two lines are steps of the old section, so the list is still one of steps and
// "Order pizza" gets a box too, but the indented "with Ben" doesn't. The second list shares no
// step with the old section and stays plain.
it.each([
  ["- Pick up the keys\n- Load the van\n  - with Ben\n- Order pizza", "- [ ] Pick up the keys\n- [ ] Load the van\n  - with Ben\n- [ ] Order pizza"],
  ["- Ben helps\n- Cara doesn't", "- Ben helps\n- Cara doesn't"],
])("keeps steps that are written anew as a mere list: %j", (content, body) => {
  const originalMarkdown = "# Move\n\n## Moving day\n\n- [ ] Pick up the keys\n- [ ] Load the van\n";
  const { markdown } = applyPlanSectionOperations({ ...base, originalMarkdown, operations: [{ heading: "Moving day", content }] });
  expect(markdown).toBe(`# Move\n\n## Moving day\n\n${body}\n`);
});

// The number is the place of the step that gets the tick. 4 is one past the last of the four
// steps: "Call" fits both Ana and Ben, so none is ticked and a new step is added.
it.each([["Compare providers", 0], ["Order the cups", 1], ["Call", 4]])("ticks the step that is called %s, though the plan says more of it", (label, ticked) => {
  const steps = ["**Compare providers**: price, support", "Order cups – 500 pieces", "Call: Ana", "Call: Ben"].map((step) => `- [ ] ${step}`);
  const { markdown } = applyPlanSectionOperations({ ...base, originalMarkdown: `# Café\n\n${steps.join("\n")}\n`, checklistUpdates: [{ label, status: "done" }] });
  // The slice takes off the title, the blank line behind it and the empty string after the last
  // line break.
  expect(markdown.split("\n").slice(2, -1)).toEqual(ticked < 4 ? steps.with(ticked, steps[ticked]?.replace("[ ]", "[x]") ?? "") : [...steps, `- [x] ${label}`]);
});

it("ticks the named one of steps that read alike", () => {
  const originalMarkdown = "## A\n\n- [ ] Run the tests\n\n## B\n\n- [ ] Run the tests\n";
  const tick = (label: string) =>
    applyPlanSectionOperations({ ...base, originalMarkdown, checklistUpdates: [{ label, status: "done" }] }).markdown;
  // The number counts across sections, so the second step is the one under "B".
  expect(tick("plan_step_2")).toBe("## A\n\n- [ ] Run the tests\n\n## B\n\n- [x] Run the tests\n");
  // Words that fit both steps exactly tick the first of them.
  expect(tick("Run the tests")).toBe("## A\n\n- [x] Run the tests\n\n## B\n\n- [ ] Run the tests\n");
  // Where several may be meant, a step in other words is a new one.
  expect(tick("Run tests")).toBe("## A\n\n- [ ] Run the tests\n\n## B\n\n- [ ] Run the tests\n- [x] Run tests\n");
});

// The first plan has no section for its steps, and none is made. In the second the numbering goes
// on with 3 and 4, and the new steps stand before the closing sentence.
it.each([
  ["# A\n\n- [ ] Pay\n", "# A\n\n- [ ] Pay\n- [ ] Ship\n- [ ] Call\n"],
  ["# A\n\n## Steps\n\n1. [ ] Pay\n2. [x] Ask\n\nThat is all.\n", "# A\n\n## Steps\n\n1. [ ] Pay\n2. [x] Ask\n3. [ ] Ship\n4. [ ] Call\n\nThat is all.\n"],
])("adds steps to the list that a plan has: %j", (originalMarkdown, markdown) => {
  const checklistUpdates = ["Ship", "Call"].map((label) => ({ label, status: "pending" as const }));
  expect(applyPlanSectionOperations({ ...base, originalMarkdown, checklistUpdates }).markdown).toBe(markdown);
});

// Both plans have "Checklist" with "Build" in it, and these become one. The shared step stands
// there once and keeps its tick, whereas "Send" and "Texts" are taken over from the second plan.
it("keeps the steps and words of both plans that it merges", () => {
  const { markdown, title, receipt } = mergeTwoPlans({
    ...base,
    primaryMarkdown: "# Shop\n\n## Checklist\n\n### Build\n\n- [x] Write the cart\n\n## Risks\n\nMails.\n",
    secondaryMarkdown: "# Mails\n\n## Checklist\n\n### Build\n\n- [ ] Write the cart\n\n### Send\n\n- [ ] Write the mail\n\n## Texts\n\nShort.\n",
    mergedTitle: "# Shop and mails",
  });
  // The title may be given with its mark, which must not end up doubled in the plan.
  expect(title).toBe("Shop and mails");
  expect(markdown).toBe(
    "# Shop and mails\n\n## Checklist\n\n### Build\n\n- [x] Write the cart\n\n### Send\n\n- [ ] Write the mail\n\n## Risks\n\nMails.\n\n## Texts\n\nShort.\n",
  );
  // Of the second plan's two steps just "Write the mail" is new, hence 1.
  expect(receipt).toMatchObject({ modeUsed: "merged_plans", checklistAddedCount: 1 });
});

// Two separate plans may both have a "Build" phase with different work in it, so the differing
// number keeps them apart here. No title is asked for, and that of the second plan is used.
it("keeps a phase of each of two plans that differ in its number", () => {
  const [primaryMarkdown, secondaryMarkdown] = ["# A\n\n## Phase 1: Build\n\nThe cart.\n", "# B\n\n## Phase 2: Build\n\nThe blog.\n"];
  expect(mergeTwoPlans({ ...base, primaryMarkdown, secondaryMarkdown }).markdown).toBe("# B\n\n## Phase 1: Build\n\nThe cart.\n\n## Phase 2: Build\n\nThe blog.\n");
});

// The step under "Build" is open in one plan and done in the other, and the tick wins. Its second
// line isn't doubled. The same words under "Send" stay a step of their own, so the result equals
// the second plan.
it("merges steps that read alike only in the same phase, where what one plan has done is done", () => {
  const primaryMarkdown = "# A\n\n## Steps\n\n### Build\n\n- [ ] Run the tests\n  in both browsers\n";
  const secondaryMarkdown = "# B\n\n## Steps\n\n### Build\n\n- [x] Run the tests\n  in both browsers\n\n### Send\n\n- [ ] Run the tests\n";
  expect(mergeTwoPlans({ ...base, primaryMarkdown, secondaryMarkdown }).markdown).toBe(secondaryMarkdown);
});

it("brings back data models that a section has dropped", () => {
  const model = (name: string) => `model ${name} {\n  id Int @id @default(1)\n}`;
  const originalBody = `\`\`\`prisma\n${model("Order")}\n\n${model("Refund")}\n\`\`\``;
  // The model goes back inside the code block that is already there, behind a blank line, and not
  // into a second block.
  expect(restoreLostSectionDetails({ originalBody, stagedBody: `\`\`\`prisma\n${model("Order")}\n\`\`\`` })).toEqual({
    mergedBody: originalBody,
    restoredDetailsCount: 1,
  });
  // Without any code block to put the models in, the old block is added whole behind the text.
  expect(restoreLostSectionDetails({ originalBody, stagedBody: "Later." }).mergedBody).toBe(`Later.\n\n${originalBody}`);
});

// Both tables have the same heads, so the heads can't tell which one lost `c.ts`. The rows that
// are left must: `b.ts` shows that it was the second.
it("gives each of several tables its own rows back", () => {
  const table = (...rows: string[]) => ["| File | Why |", "| --- | --- |", ...rows.map((row) => `| ${row} | it |`)].join("\n");
  const originalBody = `${table("a.ts")}\n\n${table("b.ts", "c.ts")}`;
  const stagedBody = `${table("a.ts")}\n\nNew.\n\n${table("b.ts")}`;
  expect(restoreLostSectionDetails({ originalBody, stagedBody }).mergedBody).toBe(`${table("a.ts")}\n\nNew.\n\n${table("b.ts", "c.ts")}`);
  const withColumn = (text: string) => text.replaceAll(/ \|$/gm, " | - |");
  // A further column changes the text of all rows. They must still be known as the old ones, or
  // each would come back a second time.
  expect(restoreLostSectionDetails({ originalBody, stagedBody: withColumn(originalBody) }).mergedBody).toBe(withColumn(originalBody));
});

// The last list holds the old rows expected to return, fitted to the new columns: "2 | Ads | 50"
// becomes "2 | Ads |  | 50", with an empty cell under "From". An empty list means that all old
// rows were found again, as with the times moved by an hour.
it.each<[string, string[], string[], string[]]>([
  ["a column more", ["# | Cost | €", "1 | Tent | 90", "2 | Ads | 50"], ["# | Cost | From | €", "1 | Tent | Ann | 90"], ["2 | Ads |  | 50"]],
  ["bars in its cells", ["Type | Use", "a \\| b | one", "a \\| c | two"], ["Type | Use | From", "a \\| b | one | Ann"], ["a \\| c | two | "]],
  ["a column before the others", ["Cost | €", "Tent | 90", "Ads | 50"], ["# | Cost | €", "1 | Tent | 90", "2 | Ads | 50"], []],
  ["a row in other words", ["Cost | €", "Stand, 3 weekends | 300", "Ads | 50", "Total | 350"], ["Cost | €", "Stand, 4 weekends | 400", "Total | 450"], ["Ads | 50"]],
  ["times an hour later", ["Time | Who", "8:00 | Ana opens", "9:00 | Ben cooks"], ["Time | Who", "9:00 | Ana opens", "10:00 | Ben cooks"], []],
  ["one time more", ["Time | Who", "8:00 | Ana opens", "9:00 | Ben cooks"], ["Time | Who", "10:00 | Ana closes"], ["8:00 | Ana opens", "9:00 | Ben cooks"]],
  ["other heads", ["Cost | €", "Tent | 90", "Ads | 50", "Band | 70"], ["Cost | € net", "Tent | 75", "Ads | 42"], ["Band | 70"]],
])("takes a table with %s for the old one", (_, was, written, lost) => {
  const table = ([head = "", ...rows]: string[]) => [head, head.replace(/[^|]+/g, "---"), ...rows].map((row) => `| ${row} |`).join("\n");
  // Returning rows go to the end of the table, even where the times then stand out of order.
  expect(restoreLostSectionDetails({ originalBody: table(was), stagedBody: table(written) }).mergedBody).toBe(table([...written, ...lost]));
  // This table shares at most the "#" column with the written ones. That isn't enough to be the
  // same table, so it comes back whole, in front of the new one.
  const other = table(["# | Risk", "1 | Rain", "2 | Wind"]);
  expect(restoreLostSectionDetails({ originalBody: other, stagedBody: table(written) }).mergedBody).toBe(`${other}\n\n${table(written)}`);
});

it("keeps a plan to the rules that it has shown the need for", () => {
  // The doubled space in "integer  cents" must not hide the rule about amounts.
  const pinned = derivePinnedInvariants("`tenantId`, amounts in integer  cents", ["Own rule"]);
  expect(pinned).toEqual(["Own rule", expect.stringMatching(/^MULTI_TENANT_KEY/), expect.stringMatching(/^CURRENCY_TYPE/)]);
  // Deriving again from rules already pinned adds no doubles and keeps their order.
  expect(derivePinnedInvariants("tenantId", pinned)).toEqual(pinned);
  const { markdown, warnings } = applyPinnedInvariants("companyId\n```prisma\ncompanyId Int\nsum Decimal\n```", pinned);
  // `companyId` is replaced inside the code block and left alone in the prose. `Decimal` stays as
  // written in both cases.
  expect(markdown).toBe("companyId\n```prisma\ntenantId Int\nsum Decimal\n```");
  expect(warnings).toHaveLength(2);
});

// Section numbers, "&", commas and capitals don't matter for the slot. A heading that fits none
// keeps its own words behind "custom:", without the emoji.
it.each([
  ["## 1. System Architecture & Data-Flow Map", "slot_visual_architecture_map"],
  ["2.3 Module & File Structure", "slot_file_structure"],
  ["Security, Permissions & Verification", "slot_security_verification"],
  ["🚀 Prüfung", "custom:prüfung"],
])("%s is %s", (heading, slot) => expect(classifySectionSlot(heading)).toBe(slot));

// At most three names are written out: four added sections read as three "and 1 more". In the
// second row the text speaks of the 1 restored section, not of the 4 preserved ones.
it.each<[Partial<PlanUpdateReceipt>, string]>([
  [{ addedSections: ["A", "B", "C", "D"] }, "New: A, B, C and 1 more"],
  [{ autoRestoredSections: ["A"], preservedSectionsCount: 4 }, "1 section as before"],
  [{}, "Nothing else has changed"],
])("%o reads %s", (changes, text) => {
  const none = { addedSections: [], updatedSections: [], autoRestoredSections: [], preservedSectionsCount: 0 };
  // `changes` is spread last, so that a row overrides the empty receipt.
  expect(formatPlanUpdateReceipt({ ...none, mermaidUpdated: false, checklistAddedCount: 0, modeUsed: "initial", ...changes })).toBe(text);
});
