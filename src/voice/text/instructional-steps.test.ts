/*
 * Pins how a manual is cut into an intro and numbered steps, and how a remark is put behind one of
 * them. The table compares the whole result of the cut, so a lost intro or a wrong number fails as
 * surely as a wrong step. The last test feeds steps from that cut into the remark, since the label
 * given by the first decides what the second does.
 */
import { expect, it } from "vitest";
import { extractInstructionalStepsFromText, withRemark } from "./instructional-steps.ts";

// In the case with "**Then**", the second "1." comes out as "Step 2", for the label counts the
// steps found so far and ignores the written number.
it.each([
  ["Intro text. 1. Open the lid. 2. Remove the filter.", "Intro text.", ["Step 1: Open the lid.", "Step 2: Remove the filter."]],
  [
    "<vyra_speak mode=\"instructional\">Here:\n\n### Step 1: Open it\nMind 3. parts.\n\n**2) Close it**</vyra_speak><vyra_action>{}", "Here:",
    ["### Step 1: Open it. Mind 3. parts.", "Step 2: Close it**"],
  ],
  ["So geht es:\n1. Öffne den Deckel.\n2. Drücke den Knopf.", "So geht es:", ["1. Öffne den Deckel.", "2. Drücke den Knopf."]],
  ["步骤：\n1. 打开盖子。\n2. 按下按钮。", "步骤：", ["1. 打开盖子。", "2. 按下按钮。"]],
  ["1. Open it:\n   - turn the key\n   - lift the lid\n2. Close it", "", ["Step 1: Open it: turn the key. lift the lid", "Step 2: Close it"]],
  ["**First**\n1. Find it.\n**Then**\n1. Open it.", "**First**", ["Step 1: Find it. **Then**", "Step 2: Open it."]],
  ["1. 50 g of butter.\n2. melt it for 2. 5 is too long.\n3. `bake`", "", ["Step 1: 50 g of butter.", "Step 2: melt it for 2. 5 is too long.", "Step 3: `bake`"]],
  ["Version 2.1 is out. It took 5 minutes.", "Version 2.1 is out. It took 5 minutes.", []],
])("cuts %j", (text, intro, steps) => {
  expect(extractInstructionalStepsFromText(text)).toEqual({ intro, steps });
});

it("says nothing in English to a step in another language", () => {
  const { steps } = extractInstructionalStepsFromText("So öffnest du es:\n1. Deckel abnehmen.\n2. Filter entfernen.");
  // German steps are labelled "1. " without the word "Step", and that alone makes withRemark give
  // them back unchanged.
  expect(steps.map((step) => withRemark(step, "Ready?"))).toEqual(steps);
  // The second step ends in "**" with no sentence sign before it, so a full stop is put in ahead
  // of the remark.
  expect(["Step 1: Open it.", "Step 1: Open **it**"].map((step) => withRemark(step, "Ready?"))).toEqual(["Step 1: Open it. Ready?", "Step 1: Open **it**. Ready?"]);
});
