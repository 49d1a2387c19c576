/*
 * Asks for steps of one small checklist by many kinds of keys and compares the ids found, joined
 * by blanks; an empty text means no step.
 */
import { expect, it } from "vitest";
import { completeSteps, stepsMeant } from "./checklist.ts";

/**
 * The third step's text is also the start of the fourth's, which shows that a whole text wins over
 * a piece.
 */
const checklist = completeSteps(["Open the shop", "Order 12 cups of tea", "Pay for the tea", "Pay for the tea cups"].map((step) => ({ step })));

it.each([
  ["step_1", "step_1"],
  // The 1 of "12" is no number of a step.
  ["1", "step_1"],
  ["Step 2", "step_2"],
  ["2.", "step_2"],
  ["Step 2: Order some tea", "step_2"],
  ["2.5 litres of milk", ""],
  ["[▶] step_2: Order 12 cups of tea (Verify: the mail)", "step_2"],
  ["step_1, step_2", "step_1 step_2"],
  ["TEA", "step_2 step_3 step_4"],
  ["pay for the tea", "step_3"],
  ["order the 12 cups of tea.", "step_2"],
  ["step_5", ""],
  ["sell it", ""],
])("knows which steps a model means by %j", (key, ids) => {
  expect(stepsMeant(checklist, key).map(({ id }) => id).join(" ")).toBe(ids);
});
