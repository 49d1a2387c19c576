/*
 * Checks when one look at a button also speaks for later presses: the kind of press must be the
 * same, and what tells the new one apart must stand in the owner's words.
 */
import { expect, it } from "vitest";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { isOfAskedKind, noteAskedKind } from "./asked-kinds.ts";
import { noElement } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";

const task = { ownersWords: "Tick off buy tea and call Ben" } as TaskFacts;
const step = { action: { tool: "click", target: "#1" }, task };
const press = (button: string, beside: string, entries = "") => ({ currentUrl: "https://list.test/", element: { ...noElement, button, beside, surroundings: { ...noElement.surroundings, entries } } }) as StepFacts;

// "Call Ben" is in his words and "Pay Eve" isn't. "Delete" makes another kind, and in the last row
// "and pay him" fails although "Call Ben" fits.
it.each([
  ["the next one that he has named", press("Done", "Call Ben"), true],
  ["one that he hasn't", press("Done", "Pay Eve"), false],
  ["another button beside it", press("Delete", "Call Ben"), false],
  ["something else in the same form", press("Done", "Call Ben", "Note: and pay him"), false],
])("where nothing can be held, one look at a button speaks for %s: %s", (_case, facts, isAsked) => {
  noteAskedKind(step, press("Done", "Buy tea"));
  // The kinds are kept by task object, so a copy with the same words knows of none.
  expect([isOfAskedKind(step, facts), isOfAskedKind({ ...step, task: { ...task } }, facts)]).toEqual([isAsked, false]);
});
