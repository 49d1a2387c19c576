/*
 * Checks which Markdown signs go and which stay as text.
 */
import { expect, it } from "vitest";
import { plainLine } from "./plain-line.ts";

// The backslash in "C:\_work" stays because a colon stands before it; that of "snake\_case" goes.
it.each([
  ["## Paid as **Ana**.\n\n| Item | Value |\n|---|:--:|\n| Card | `42` |\n\n- Done", "Paid as Ana. Item · Value Card · 42 Done"],
  ["\\$25 for snake\\_case in C:\\_work", "$25 for snake_case in C:\\_work"],
  ["2 * 3 || 4 - 1 in __init__.py", "2 * 3 || 4 - 1 in __init__.py"],
])("%j reads %j", (markdown, line) => {
  expect(plainLine(markdown)).toBe(line);
});
