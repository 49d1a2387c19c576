/*
 * Compares pairs of short texts line by line, then two long ones that exceed the size limit of the
 * full comparison. The short results are folded into strings of sign, text and line numbers, which
 * keeps the expected values readable.
 */
import { expect, it } from "vitest";
import { diffPlanRevisions } from "./plan-line-diff.ts";

const numbered = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`).join("\n");

// In the second row either "a" or "b" could be kept; the tie goes to removing first, so "b" stays.
// An empty text is still one empty line, hence the removal in the last row.
it.each([
  ["a\r\nb\nc", "a\nx\nc\nd", ["  a 1 1", "- b 2", "+ x 2", "  c 3 3", "+ d 4"]],
  ["a\nb", "b\na", ["- a 1", "  b 2 1", "+ a 2"]],
  ["x\nb", "b\nb", ["- x 1", "  b 2 1", "+ b 2"]],
  ["", "a", ["- 1", "+ a 1"].map((line) => line.replace("- 1", "-  1"))],
])("tells what became of %j in %j", (before, after, told) => {
  const { lines, ...counts } = diffPlanRevisions({ version: 2, markdown: before }, { version: 3, markdown: after });
  const signs = { unchanged: " ", removed: "-", added: "+" };
  // Object.values follows the order in which the properties were set, so the old number stands
  // before the new one.
  const written = lines.map(({ type, text, ...numbers }) => [signs[type], text, ...Object.values(numbers)].join(" "));
  expect(written).toEqual(told);
  expect(counts).toEqual({
    fromVersion: 2,
    toVersion: 3,
    removedCount: told.filter((line) => line.startsWith("-")).length,
    addedCount: told.filter((line) => line.startsWith("+")).length,
  });
});

it("finds the one change in a long text, and compares many place by place", () => {
  const before = { version: 1, markdown: numbered(1000) };
  // 1000 times 1001 lines is over the limit, but the equal 501 lines before and 499 after leave
  // just "new" to compare.
  const one = diffPlanRevisions(before, { version: 2, markdown: before.markdown.replace("line 500", "line 500\nnew") });
  expect(one.lines.filter(({ type }) => type !== "unchanged")).toEqual([{ type: "added", text: "new", newLineNo: 502 }]);
  expect(one.lines.at(-1)).toEqual({ type: "unchanged", text: "line 999", oldLineNo: 1000, newLineNo: 1001 });

  // Here neither the first nor the last lines agree, so nothing can be cut off. Each place
  // differs, and 999 shared lines are reported as removed and added.
  const many = diffPlanRevisions(before, { version: 2, markdown: `new\n${numbered(999)}\nlast` });
  expect(many).toMatchObject({ removedCount: 1000, addedCount: 1001 });
  expect(many.lines.slice(0, 2)).toEqual([{ type: "removed", text: "line 0", oldLineNo: 1 }, { type: "added", text: "new", newLineNo: 1 }]);
});
