/*
 * Pins down the wording rules for plans with near-identical prompts that must come out
 * differently. Both tables call pure text checks, so no session has to be set up.
 */
import { expect, it } from "vitest";
import { mentionsPlanWork, wantsNewSeparatePlan } from "./plan-requests.ts";

// "Don't make a new plan" and "Why don't you make a new plan?" show that a negation alone decides
// nothing. One row has a curly apostrophe on purpose of matching like the straight one.
it.each([
  ["Create me a brand new marketing plan", true],
  ["please don’t update the old plan", true],
  ["Put together a fresh go to market blueprint", true],
  ["I'd like a separate plan for that", true],
  ["Not another version, please", true],
  ["update the plan", false],
  ["Add a step to the separate plan for payroll", false],
  ["Write a new section for the plan", false],
  ["Create a new page. Then tick it in our plan", false],
  ["Don't make a new plan, change this one", false],
  ["Why don't you make a new plan?", true],
  ["We need no separate plan", false],
  ["", false],
])("%j asks for a new plan: %s", (text, isWish) => {
  expect(wantsNewSeparatePlan(text)).toBe(isWish);
});

// "Left to do" is about a plan, "left of my budget" is not.
it.each([
  ["Add a rollback section", true], ["What about Phase 2?", true], ["add this to it", true], ["restore v3", true],
  ["what is left to do?", true], ["Do the next step", true], ["Cross the van off, please", true], ["mark the lease as done", true],
  ["What's the weather?", false], ["Take the plane", false], ["What is left of my budget?", false],
])("%s: about a plan? %s", (text, isAbout) => {
  expect(mentionsPlanWork(text)).toBe(isAbout);
});
