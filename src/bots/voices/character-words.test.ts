/*
 * Runs genderOf over descriptions in English, German and French: the first gendered word decides,
 * and a text without one must give undefined.
 */
import { expect, it } from "vitest";
import { genderOf } from "./character-words.ts";

// "German" and "human" end in "man" too, yet must not count as male.
it.each([
  ["An old captain with a white beard", "Male"],
  ["A grandpa from Texas", "Male"],
  ["A French salesman", "Male"],
  ["Ein alter Mann mit tiefer Stimme", "Male"],
  ["A man who misses his mother", "Male"],
  ["The daughter of a king", "Female"],
  ["A businesswoman", "Female"],
  ["Eine ruhige Lehrerin", "Female"],
  ["Eine junge Frau mit heller Stimme", "Female"],
  ["Ein frecher Junge", "Male"],
  ["A deep masculine voice", "Male"],
  ["Eine ruhige männliche Stimme", "Male"],
  ["Une voix féminine", "Female"],
  ["A calm German human with a warm voice", undefined],
])("%s: %s", (description, gender) => {
  expect(genderOf(description)).toBe(gender);
});
