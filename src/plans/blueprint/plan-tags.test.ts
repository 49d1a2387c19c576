/*
 * Runs whole model replies through extractPlanTags and checks both results, the text that is left
 * and the plans taken out. The rows cover well-formed tags, mere mentions and plans without a
 * closing tag.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { extractPlanTags } from "./plan-tags.ts";

/**
 * 17 characters times 20 make 340, above the 240 from which an unclosed plan is accepted without a
 * step in it.
 */
const long = "Paint the fence. ".repeat(20);

// The plan that breaks off loses its id "p" but keeps its title. After a whole plan, an unclosed
// one stays in the text, however long it is.
it.each([
  [
    "two plans",
    `Here:\n\n<vyra_plan title="A > B's" planId='p1' Summary="First">\n# X\n</vyra_plan>\n\n<VYRA_PLAN id="p2">## Y</VYRA_PLAN>\n\nDone.`,
    "Here:\n\nDone.",
    [{ title: "A > B's", planId: "p1", changeSummary: "First", markdown: "# X\n" }, { title: "Y", planId: "p2", markdown: "## Y\n" }],
  ],
  ["a plan without what its owner wants gone", '<vyra_plan id="p" allowSectionRemovals="true"># T</vyra_plan>', "", [{ title: "T", planId: "p", allowSectionRemovals: true, markdown: "# T\n" }]],
  ["a plan that is announced by its tag", "It stands in `<vyra_plan>`:\n<vyra_plan># T</vyra_plan>", "It stands in `<vyra_plan>`:", [{ title: "T", markdown: "# T\n" }]],
  ["a plan that names no other", '<vyra_plan id="none" summary="N/A"># T</vyra_plan>', "", [{ title: "T", markdown: "# T\n" }]],
  ["an empty plan", "a <vyra_plan> </vyra_plan>", "a", []],
  ["a plan that breaks off", `a\n<vyra_plan title="T" id="p">${long}`, "a", [{ title: "T", markdown: `${long.trim()}\n` }]],
  ["a short plan without its end", "a\n<vyra_plan># T\n\n1. [ ] Buy tea\n2. [ ] Dri", "a", [{ title: "T", markdown: "# T\n\n1. [ ] Buy tea\n2. [ ] Dri\n" }]],
  ["a plan that has only begun", "a <vyra_plan># T", "a <vyra_plan># T", []],
  ["a plan that breaks off after a whole one", `<vyra_plan># T</vyra_plan>\n<vyra_plan>${long}`, `<vyra_plan>${long}`.trim(), [{ title: "T", markdown: "# T\n" }]],
  ["no plan", " a\n\n\n\nb ", " a\n\n\n\nb ", []],
])("takes out %s", (_, text, cleanedText, extractedPlans) => {
  // toEqual ignores properties that are undefined, so rows can leave out attributes the tag didn't
  // have.
  expect(extractPlanTags(text)).toEqual({ cleanedText, extractedPlans });
});

it("reads hostile replies quickly", () => {
  // Tags that never close, a quote left open and thousands of small plans would each show up a
  // search that starts over too often.
  for (const part of ["<vyra_plan ", "<vyra_plan>", '<vyra_plan "', "<vyra_plan>a</vyra_plan>"]) {
    expect(isQuick(() => extractPlanTags(part.repeat(200_000 / part.length))), part).toBe(true);
  }
});
