import { expect, it } from "vitest";
import { asksForPlanning, mentionsPlanWork, wantsNewSeparatePlan } from "./plan-requests.ts";

it.each([
  ["Create me a brand new marketing plan", true],
  ["please don’t update the old plan", true],
  ["Put together a fresh go to market blueprint", true],
  ["I'd like a separate plan for that", true],
  ["Not another version, please", true],
  ["Make another plan for the kitchen", true],
  ["Keep the old plan and make one for the kitchen too", true],
  ["update the plan", false],
  ["Add a step to the separate plan for payroll", false],
  ["Make another version of plan 2", false],
  ["Write a new section for the plan", false],
  ["Create a new page. Then tick it in our plan", false],
  ["Don't make a new plan, change this one", false],
  ["Why don't you make a new plan?", true],
  ["We need no separate plan", false],
  ["", false],
])("%j asks for a new plan: %s", (text, isWish) => {
  expect(wantsNewSeparatePlan(text)).toBe(isWish);
});

it.each([
  ["Add a rollback section", true], ["What about Phase 2?", true], ["add this to it", true], ["restore v3", true],
  ["what is left to do?", true], ["Do the next step", true], ["Cross the van off, please", true], ["mark the lease as done", true],
  ["What's the weather?", false], ["Take the plane", false], ["What is left of my budget?", false],
])("%s: about a plan? %s", (text, isAbout) => {
  expect(mentionsPlanWork(text)).toBe(isAbout);
});

it.each([
  ["Put together a plan for the launch", true], ["OK, and now a plan for the office", true], ["Figure out a plan to save money", true], ["And one for the kitchen, please", true], ["Great! Now do the same for the garden", true],
  ["Mach mir bitte einen neuen Plan für die Küche", true], ["Fais-moi un plan pour la cuisine", true], ["Hazme un plan para la cocina", true],
  ["Mach keinen neuen Plan", false], ["Ändere den Plan", false], ["Add a step for the tests, and one for the launch", false], ["Tick the next one for me", false], ["Do we have a plan for that?", false], ["Is that the plan you made?", false],
])("%s: asks for planning? %s", (text, isAsked) => {
  expect(asksForPlanning(text)).toBe(isAsked);
});
