/*
 * Checks that plain text counts as pasted when no file comes along, or when HTML does, and that a
 * picture or named file doesn't.
 */
import { expect, it } from "vitest";
import { isTextPasted } from "./is-text-pasted.ts";

it.each([
  ["cells of a spreadsheet, with their picture", ["text/plain", "text/html", "Files"], 1, true],
  ["words", ["text/plain"], 0, true],
  ["a picture from a page", ["text/html", "Files"], 1, false],
  ["a file with its name", ["text/plain", "Files"], 1, false],
])("takes %s for what was copied", (_, types, length, isText) => {
  expect(isTextPasted({ types, files: { length } as FileList })).toBe(isText);
});
