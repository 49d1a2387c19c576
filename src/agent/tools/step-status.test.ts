// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { stepsSchema } from "./task-tools.ts";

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
