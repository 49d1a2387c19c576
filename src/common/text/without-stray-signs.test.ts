/*
 * Checks that invisible signs go where they change nothing, and stay where they belong to the sign
 * before them.
 */
import { expect, it } from "vitest";
import { withoutStraySigns } from "./without-stray-signs.ts";

// The heart takes the first selector with it in one match; the two behind it are then left over
// and go.
it.each([
  ["tags", "hello my friend\u{e0034}\u{e0037}\u{e0031}", "hello my friend"],
  ["tags behind a flag", "🏴\u{e0034}\u{e0037}\u{e007f}", "🏴"],
  ["forms of a letter", "friend\ufe04\u{e0104} Kim", "friend Kim"],
  ["more than one form of a sign", "❤\ufe0f\ufe0f\ufe0e", "❤\ufe0f"],
])("leaves out %s", (_case, text, seen) => {
  expect(withoutStraySigns(text)).toBe(seen);
});

// The joiners in the family and in the Persian word lie outside the ranges that are searched, so
// they stay.
it.each(["❤️ 1️⃣ ☎︎ 👨‍👩‍👧 🏴󠁧󠁢󠁥󠁮󠁧󠁿", "葛󠄀城", "می‌خواهم"])("leaves %s as it is", (text) => {
  expect(withoutStraySigns(text)).toBe(text);
});
