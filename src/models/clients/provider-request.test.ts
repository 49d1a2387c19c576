/*
 * Checks that toSoundJson replaces lone surrogates and keeps whole emoji.
 */
import { expect, it } from "vitest";
import { toSoundJson } from "./provider-request.ts";

it("sends no half of an emoji, and leaves code alone that writes one", () => {
  // String.raw keeps the backslash as text; JSON doubles it, so the pattern passes it over.
  const text = ["\ud83d", "\udc00\udc00 😀", String.raw`"\ud83d"`];
  expect(JSON.parse(toSoundJson(text))).toEqual(["\ufffd", "\ufffd\ufffd 😀", text[2]]);
});
