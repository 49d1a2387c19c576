/*
 * Checks what a look is told of the text that a typing step takes out of a field, and which lines
 * of a long list are picked for a request. The table feeds one action, one typed text and the
 * field's content through describeReplaced, with the two-line minutes as content unless a row
 * brings its own. The second test calls linesAbout directly.
 */
import { expect, it } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { linesAbout } from "./lines-about.ts";
import { describeReplaced } from "./replaced-text.ts";

const minutes = { text: "Present: Ana\nJob 7 goes to Tom", isOneLine: false };

it.each<[string, Partial<AgentAction>, typed: string, lost: string, holds?: { text: string; isOneLine: boolean }]>([
  ["all other lines", {}, "Rita was ill.", "2 lines will be gone, but for a quoted mail and a signature"],
  ["a line that is left out", {}, "Present: Ana\nRita was ill.", '"Job 7 goes to Tom"'],
  ["a short list", { isAtCursor: true }, "Rita", '"Ana, Tom"', { text: "Ana, Tom", isOneLine: true }],
  ["nothing, as it is added", { clearFirst: false }, "Rita was ill.", ""],
  ["nothing where the cursor stands", { isAtCursor: true }, "Rita was ill.", ""],
  ["only the words that it names", { replaces: "Ana" }, "Rita", ""],
  ["nothing, as all of it stays", {}, `${minutes.text}\nRita was ill.`, ""],
])("a look hears what a new text takes out of its field: %s", (_case, action, typedText, lost, holds = minutes) => {
  // These three facts are all that describeReplaced takes from a step, so the rest is left out
  // behind the cast. With pasted null, the typed text alone counts as the new one.
  const told = describeReplaced({ tool: "type", ...action }, { element: { holds }, typedText, pasted: null } as Partial<StepFacts> as StepFacts);
  expect(told).toContain(lost);
  // Every string contains "", so the line above can't fail for the rows that expect silence. This
  // one makes them fail on any output.
  expect(told === "").toBe(lost === "");
});

it("of a long list, the lines come that hold what is named", () => {
  // Row 777 ends in 0, as 777 is 7 times 111. "Screw" stands in all 900 rows and so can't single
  // one out: with the number one row comes, without it none. "Screw 7" and "Screw 77" mustn't come
  // along either.
  const prices = Array.from({ length: 900 }, (_, place) => `Screw ${place},${place % 7}`).join("\n");
  expect(linesAbout(prices, "Set the price of Screw 777")).toEqual(["Screw 777,0"]);
  expect(linesAbout(prices, "Set the price of the screw")).toEqual([]);
});
