import { expect, it } from "vitest";
import { findLeftOutPart } from "./left-out-part.ts";

it.each([
  ["customers.csv", "... existing customers ..."],
  ["customers.csv", "..."],
  ["customers.csv", "… bestehende Kunden"],
  ["cart.ts", "// ...existing code..."],
  ["cart.ts", "  // … rest of the functions stay the same"],
  ["cart.ts", "export function total() { /* unchanged */ }"],
  ["cart.ts", "{/* Rest of the component */}"],
  ["cart.py", "    # ... (rest of the code remains unchanged)"],
  ["page.html", "<!-- existing content -->"],
  ["NOTES.md", "[rest unchanged]"],
])("finds what leaves out a part of %s: %s", (path, line) => {
  expect(findLeftOutPart(`first\n${line}\nlast`, { path, old: "first\nsecond\nlast" })).toBe(line.trim());
});

it.each([
  ["cart.ts", "    ...existing,\n    ...rest\n  // Other functions\n  const rest = [...others, ...previous];\n// The same as before, but with tax"],
  ["cart.ts", "// ... as it stood there ..."],
  ["cart.pyi", "def total() -> int:\n    ..."],
  ["NOTES.md", "# Unchanged\nWait ...\nThe rest of the tea is in the cellar.\n```js\n// ... existing code ...\n```"],
  ["page.html", "<p>Loading the rest...</p>\n<p>Existing customers log in here</p>"],
])("takes the own text of %s for none: %s", (path, text) => {
  expect(findLeftOutPart(text, { path, old: "// ... as it stood there ..." })).toBe("");
});
