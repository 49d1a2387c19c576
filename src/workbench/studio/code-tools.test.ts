/*
 * Checks three helpers of the code studio, with plain strings going in and no state shared between
 * the cases. They find and resolve merge conflicts, find the tests in a file with the command that
 * runs one, and give the text that a new file begins with. A conflict is addressed by its index in
 * the text passed in, so the index has to be taken from that same text.
 */
import { expect, it } from "vitest";
import { parseMergeConflictBlocks, resolveMergeConflictBlock } from "./merge-conflicts.ts";
import { newFileText } from "./new-file-text.ts";
import { discoverTestsInFile } from "./test-discovery.ts";

const conflicts = ["a", "<<<<<<< ", "", "=======", ">>>>>>> theirs", "b", "<<<<<<< mine", "one", "=======", "two", ">>>>>>>", "c"].join("\r\n");

it("finds merge conflicts, and resolves one at a time", () => {
  // Indexes count from 0 and lines from 1. A marker without a label is called HEAD or incoming.
  expect(parseMergeConflictBlocks(conflicts)).toMatchObject([
    { index: 0, startLine: 2, separatorLine: 4, endLine: 5, currentLabel: "HEAD", incomingLabel: "theirs" },
    { index: 1, currentLabel: "mine", incomingLabel: "incoming", currentText: "one", incomingText: "two" },
  ]);
  // The current side is one empty line and stays as such, whereas the incoming side has no line at
  // all.
  expect(resolveMergeConflictBlock(conflicts, 0, "current").split("\r\n").slice(0, 4)).toEqual(["a", "", "b", "<<<<<<< mine"]);
  expect(resolveMergeConflictBlock(conflicts, 0, "incoming").split("\r\n").slice(0, 3)).toEqual(["a", "b", "<<<<<<< mine"]);
  expect(resolveMergeConflictBlock(conflicts, 1, "both").endsWith("b\r\none\r\ntwo\r\nc")).toBe(true);
  // An index without a conflict gives the text back as it was.
  expect(resolveMergeConflictBlock(conflicts, 2, "both")).toBe(conflicts);
  expect(parseMergeConflictBlocks("<<<<<<< a\n>>>>>>> b")).toEqual([]);
  expect(resolveMergeConflictBlock("<<<<<<< a\none\n||||||| base\nzero\n=======\ntwo\n>>>>>>> b", 0, "both")).toBe("one\ntwo");
});

// In a test's name, brackets, dollars and slashes become dots, and a placeholder becomes ".*", so
// that a name built at run time can still match.
it.each([
  ["src/cart.test.ts", `  it.skip("adds \\"tea\\"", () => {`, 'npm run test -- --test-name-pattern="adds \\"tea\\""'],
  ["tests/cart.js", "test('costs $(5) now', …", 'node --test --test-name-pattern="costs ..5. now" "tests/cart.js"'],
  ["tests/cart.js", "test(`/cart/${id} has ${count(2)} teas`, …", 'node --test --test-name-pattern=".cart/.* has .* teas" "tests/cart.js"'],
  ["src\\cart.spec.tsx", "await test('pays', …", 'node --test --test-name-pattern="pays" "src/cart.spec.tsx"'],
  ["tests/stock.py", "async def test_empty(shop):", 'pytest "tests/stock.py" -k "test_empty"'],
  ["src/stock_test.py", "def test_empty():", 'pytest "src/stock_test.py" -k "test_empty"'],
  ["src/utils.py", "def test_empty():", undefined],
  ["tests/cart.ts", "submit('x')", undefined],
])("finds the tests of %s", (path, line, runCommand) => {
  expect(discoverTestsInFile(path, `\n${line}`)[0]?.runCommand).toBe(runCommand);
});

it.each([
  ["src/a.ts", "/*\n * Tea\n */\n\nexport {};\n"],
  ["app/.env.local", "# Tea\n"],
  ["public/sitemap.xml", "<!--\nTea\n-->\n"],
  ["index.php", "<?php\n/*\n * Tea\n */\n"],
  ["data/teas.csv", ""],
])("begins %s", (relPath, text) => {
  expect(newFileText(relPath, ["Tea"])).toBe(text);
});
