// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { stepsSchema } from "./task-tools.ts";

// The last row has a status word that nobody knows: the step is kept all the same, and only its
// text is compared.
it.each([
  [{ content: "", text: "Buy tea", status: "Completed" }, "done"],
  [{ step: "Buy tea", checked: true }, "done"],
  ["- [x] Buy tea", "done"],
  ["[ ] Buy tea", "pending"],
  [{ title: "Buy tea", status: "in-progress" }, "in_progress"],
  [{ step: "Buy tea", status: "perhaps" }, undefined],
])("reads the step %j as %s", (written, status) => {
  expect(stepsSchema.parse([written])).toEqual([expect.objectContaining({ step: "Buy tea", ...(status && { status }) })]);
});

// The records show which name wins: "task" comes before "description", and an empty "title" is
// passed over for "content".
it.each([
  ["1. Open the shop\n\n2) Buy tea\r\n- [x] Pay"],
  ['["Open the shop", "Buy tea", "[x] Pay"]'],
  [[{ name: "Open the shop" }, { task: "Buy tea", description: "Green" }, { title: "", content: "Pay", done: true }]],
])("reads a whole list as %j", (written) => {
  const steps = stepsSchema.parse(written);
  expect(steps.map(({ step }) => step)).toEqual(["Open the shop", "Buy tea", "Pay"]);
  expect(steps[2]).toMatchObject({ status: "done" });
});

it("reads none where there is none", () => {
  // A list with one empty text also counts as none, since steps without words are dropped after
  // parsing.
  expect([undefined, null, "", " \n", [], [""], {}].map((written) => stepsSchema.parse(written))).toEqual(Array(7).fill([]));
});
