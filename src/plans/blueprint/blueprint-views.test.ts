/*
 * Checks how a plan is read step by step: which files a line names, which blocks its headings cut,
 * which lanes come of them, and what is left when one lane is picked. One sample plan serves the
 * block and lane tests, so a change to its steps, files or headings shifts the expected values of
 * several tests at once. Long, repetitive lines are timed apart from it.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { collectBlueprintFileRefs, parseBlueprintBlocks } from "./blueprint-blocks.ts";
import { buildBlueprintLanes, filterBlueprintToLane, routeDisplayLabel } from "./blueprint-views.ts";
import { findFileMentions, isRepositoryPath } from "./file-paths.ts";
import { parseBlueprintMarkdown } from "./parse-blueprint.ts";

// A mark holds for a list until some other word comes between. In the first row "and" is dropped
// as a joining word, so `c.ts` is still NEW, while "from" sets `d.ts` back to REF.
it.each([
  ["- [NEW] `src/a.ts`, `b.ts` and `c.ts`, from `d.ts`", "NEW src/a.ts, NEW b.ts, NEW c.ts, REF d.ts"],
  ["- `src/a.ts` [NEW], `b.ts` **[DELETE]** and `c.ts`", "NEW src/a.ts, DELETE b.ts, REF c.ts"],
  ["- Rests on `a.ts`. [NEW] `b.ts` [MODIFY] `c.ts`", "REF a.ts, NEW b.ts, MODIFY c.ts"],
  ["- [ ] [MODIFY] Update `src/a.ts` to load `b.ts`. [DELETE] the old code, then see `c.ts`", "MODIFY src/a.ts, REF b.ts, REF c.ts"],
  ["- [NEW] index.html and server.js for Node.js, and see notes.md", "NEW index.html, NEW server.js"],
  ["| `src/a.ts` | [MODIFY] |", "MODIFY src/a.ts"],
  ["| [delete] | **./app/(shop)/[id]/page.tsx** |", "DELETE app/(shop)/[id]/page.tsx"],
  ["See src\\x and `src\\x\\y.ts:12:3`, then [y](/lib/y.test.ts).", "REF src/x/y.ts, REF lib/y.test.ts"],
  ["`user.email`, `Next.js`, `/crm/leads`, `../up.ts`, and/or 1.5/2.5, https://a.test/b/c.html, me@a.test", ""],
  ["[NEW] `texte/über-uns.md` and Preisübersicht.html, see docs/März.csv", "NEW texte/über-uns.md, NEW Preisübersicht.html, REF docs/März.csv"],
  ["`.env.local` and .github/workflows/ci.yml", "REF .env.local, REF .github/workflows/ci.yml"],
])("finds the files in %j", (line, files) => {
  expect(findFileMentions(line).map(({ path, action }) => `${action} ${path}`).join(", ")).toBe(files);
});

it("reads hostile lines quickly", () => {
  for (const part of ["a/", "a.", "/[", "(a)/", "/a", "[new]", "`", "a.b/"]) {
    const text = part.repeat(200_000 / part.length);
    // The heading is needed: routes and files are looked for in blocks, and text without a heading
    // would end up in the preamble.
    expect(isQuick(() => [isRepositoryPath(text), parseBlueprintBlocks(`## a\n${text}`)]), part).toBe(true);
  }
});

/**
 * Steps count through the whole plan: Read is 0, Write 1, Draw 2 and Pay 3. The heading and the
 * step inside the code must count for nothing.
 */
const plan = `# Shop
Rests on \`a.ts\`. [MODIFY] \`b.ts\`
- [ ] Read
## 1. Shared Core
- [x] Write [NEW] \`src/types/order.ts\`
### Orders
- [ ] Draw /crm/orders/:id?tab=1, see https://a.test/x
\`\`\`ts
import "src/no.ts";
## no heading
- [ ] no step
\`\`\`
## 2.1 — Pay out
[🔒 HUMAN-APPROVAL-LOCK] [DELETE] \`a.ts\`, then \`b.ts\`
- [ ] Pay
## Phase 10
Costs 900 €/month`;

describe("a plan", () => {
  it("is cut at its headings", () => {
    const { preambleStepIndices, blocks } = parseBlueprintBlocks(plan);
    expect(preambleStepIndices).toEqual([0]);
    // "Phase 10" must not pass for "phase 1", which marks the shared core, and "900 €/month" is a
    // price, no route.
    expect(blocks.map(({ headingTitle, stepIndices, routes, isSpineShared, hasHumanLock }) => [headingTitle, stepIndices, routes, isSpineShared, hasHumanLock])).toEqual([
      ["1. Shared Core", [1], [], true, false],
      ["Orders", [2], ["/crm/orders/[id]"], false, false],
      ["2.1 — Pay out", [3], [], false, true],
      ["Phase 10", [], [], false, false],
    ]);
  });

  it("names routes in any language", () => {
    expect(parseBlueprintBlocks("## a\nSee /über-uns").blocks[0]?.routes).toEqual(["/über-uns"]);
  });

  it("names its files once, with what happens to them", () => {
    // `a.ts` keeps its first place but takes the DELETE of the later block. `b.ts` stays MODIFY,
    // since "then" makes its second mention a mere REF.
    expect(collectBlueprintFileRefs(plan).map(({ relPath, action, sectionHeading }) => [relPath, action, sectionHeading])).toEqual([
      ["a.ts", "DELETE", "2.1 — Pay out"],
      ["b.ts", "MODIFY", "Overview"],
      ["src/types/order.ts", "NEW", "1. Shared Core"],
    ]);
  });

  it("has a lane for its core, for each route, and for headings where there are few routes", () => {
    // "Orders" is a level-3 block, so it gets no heading lane. A second route in the plan would
    // remove the three heading lanes.
    expect(buildBlueprintLanes(plan).map(({ key, label, fileCount, stepCount, hasHumanLock }) => [key, label, fileCount, stepCount, hasHumanLock])).toEqual([
      ["spine:SPINE_SHARED", "SPINE_SHARED (Core)", 1, 1, false],
      ["route:/crm/orders/[id]", "/crm/orders/[id]", 0, 1, false],
      ["heading:1. Shared Core", "Shared Core", 1, 1, false],
      ["heading:2.1 — Pay out", "Pay out", 2, 1, true],
      ["heading:Phase 10", "Phase 10", 0, 0, false],
    ]);
    expect(buildBlueprintLanes("# Only a title\n- [ ] Step")).toEqual([]);
  });

  // The first lane counts 2 headings because "Orders" stands under "1. Shared Core". A lane that
  // the plan doesn't have gives back the whole plan with a count of 0.
  it.each([
    ["heading:1. Shared Core", ["Write [NEW] `src/types/order.ts`", "Draw /crm/orders/:id?tab=1, see https://a.test/x"], 2],
    ["route:/crm/orders/[id]", ["Draw /crm/orders/:id?tab=1, see https://a.test/x"], 1],
    ["heading:2.1 — Pay out", ["Pay"], 1],
    ["heading:Gone", ["Read", "Write [NEW] `src/types/order.ts`", "Draw /crm/orders/:id?tab=1, see https://a.test/x", "Pay"], 0],
  ])("is narrowed down to the lane %s", (lane, labels, headingCount) => {
    // The checklist must come from the same whole plan, as the blocks point into it by index.
    const filtered = filterBlueprintToLane(plan, parseBlueprintMarkdown(plan).checklist, lane);
    expect(filtered.checklist.map(({ label }) => label)).toEqual(labels);
    expect(parseBlueprintMarkdown(filtered.markdown)).toMatchObject({ title: "Shop", checklist: labels.map((label) => ({ label })) });
    expect(filtered.matchedHeadingCount).toBe(headingCount);
  });
});

it.each([
  ["/crm/b2b-leads/[id]", "CRM • B2B Leads"],
  ["//mail_air/api", "Mail Air • API"],
])("calls the route %s %s", (path, label) => {
  // The empty folder before "mail_air" falls away, and "Ai" inside "Air" isn't taken for the
  // acronym.
  expect(routeDisplayLabel(path)).toBe(label);
});
