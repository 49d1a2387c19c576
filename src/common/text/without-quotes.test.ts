/*
 * Marks go only as a pair at both ends: the single one in 'Screen 24"' stays, and so does the
 * apostrophe within "Müller’s".
 */
import { expect, it } from "vitest";
import { withoutQuotes } from "./without-quotes.ts";

it.each([
  ['"Till"', "Till"], [" „Müller’s Tee“ ", "Müller’s Tee"], ["«Till»", "Till"], ['"Till" at the door', '"Till" at the door'], ['Screen 24"', 'Screen 24"'], ["'s-Hertogenbosch", "'s-Hertogenbosch"],
])("the name %j is %j", (written, name) => {
  expect(withoutQuotes(written)).toBe(name);
});
