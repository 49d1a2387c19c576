/*
 * Goes through three pictures, at positions 0 to 2, with null as the live page.
 */
import { expect, test } from "vitest";
import { nextStep, previousStep, stepAt } from "./step-position.ts";

test("three pictures are gone through from the live page and back to it", () => {
  expect([null, 2, 1, 0].map((position) => previousStep(position, 3))).toEqual([2, 1, 0, 0]);
  expect([0, 1, 2, null].map((position) => nextStep(position, 3))).toEqual([1, 2, null, null]);
  // 2 is the slider's end, so it already gives null.
  expect([0, 1, 2, 3].map((value) => stepAt(value, 3))).toEqual([0, 1, null, null]);
});
