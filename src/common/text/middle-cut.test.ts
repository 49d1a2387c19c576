/*
 * Checks where the cuts fall, what the note is told, and when a text stays whole.
 */
import { expect, it } from "vitest";
import { middleCut } from "./middle-cut.ts";

const note = (omitted: number) => `[${omitted}]`;

// The emoji text is 12 units long: the cuts move from 3 to 2 and from 9 to 10, so 8 are gone.
it.each([
  ["0123456789", 3, 2, "012[5]89"],
  ["01234", 3, 2, "01234"],
  ["0123456789", 0, 2, "[8]89"],
  ["0123456789", 3, 0, "012[7]"],
  // A pair that a cut would split goes whole.
  ["ab😀cdef😀gh", 3, 3, "ab[8]gh"],
])("%s with %i and %i characters kept gives %s", (text, head, tail, cut) => {
  expect(middleCut(text, { head, tail, note })).toBe(cut);
});

it("leaves a text whole up to the limit", () => {
  // Ten characters are more than head and tail, but not more than the limit.
  expect(middleCut("0123456789", { head: 3, tail: 2, limit: 10 })).toBe("0123456789");
  expect(middleCut("0123456789", { head: 3, tail: 2, limit: 9 })).toContain("5 middle characters");
});
