/*
 * Checks the hints by the fixed parts of their wording: which pages earn one, how the range of
 * boxes is written, and in what order two hints stand.
 */
import { expect, it } from "vitest";
import { buildVerificationInputHints, type SegmentedCodeGroup } from "./verification-hints.ts";

it("tells how codes are typed and where e-mail comes first", () => {
  // Six empty boxes, numbered 4 to 9; a case changes only what it is about.
  const group = (change: Partial<SegmentedCodeGroup>): SegmentedCodeGroup =>
    ({ slotCount: 6, firstVyraId: "4", lastVyraId: "9", filledCount: 0, currentPattern: "______", ...change });
  const hintsOf = (url: string, bodyText: string, ...segmentedGroups: SegmentedCodeGroup[]) =>
    buildVerificationInputHints({ url, title: "Sign in", bodyText, segmentedGroups });

  // Three and eleven lie just outside the accepted 4 to 10, so neither group counts.
  expect(hintsOf("https://a.test/", "Welcome", group({ slotCount: 3 }), group({ slotCount: 11 }))).toBe("");
  expect(hintsOf("https://a.test/", "", group({}))).toMatch(/6-BOX .*\(#4\.\.#9 \| filled: 0\/6.* After filling all boxes in ONE call, click Continue \/ Verify/);
  // The address alone makes this a device screen, even with an empty text.
  expect(hintsOf("https://a.test/login/device", "", group({ lastVyraId: "" }))).toMatch(/\(#4 \|.*click Continue and then Authorize!$/);
  expect(hintsOf("https://a.test/login/device", "Authorize Tea Shop")).toMatch(/^\[🔑 OAUTH/u);
  const byEmail = hintsOf("https://a.test/", "Verify it’s you. Send a code to your email", group({}));
  expect(byEmail.split("\n")).toEqual([expect.stringMatching(/^\[🔢/u), expect.stringMatching(/^\[📧/u)]);
});
