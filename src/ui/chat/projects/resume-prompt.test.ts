/*
 * Checks which task resumePrompt sends the agent back to, and when isWorkedOff lets a project be
 * called completed. Both run over tables of small checklists that differ in one condition at a
 * time.
 */
import { expect, it } from "vitest";
import { isWorkedOff, resumePrompt } from "./resume-prompt.ts";

/**
 * The id only fills the type. An empty verification brings out the prompt's own "Verify in
 * browser/code".
 */
const step = (name: string, status: "pending" | "in_progress" | "done" | "failed", verification = "") => ({ id: name, step: name, verification, status });
/**
 * The checklist and last task here are replaced in each row.
 */
const shop = { name: "Tea", path: "/work/tea", checklist: [], lastTaskPrompt: undefined };

// The rows follow the order of choice: open steps, failed steps, the last task, the plans. In the
// first, B wins over C by its place, though C is already in progress.
it.each([
  ["the first open step in the list's order", [step("A", "done"), step("B", "pending", "It builds"), step("C", "in_progress")], "", 'Completed steps so far (1): A. Continue now with the next unfinished task: "B" (Verification: It builds).'],
  ["a first step", [step("A", "pending")], "", '(0): None. Continue now with the next unfinished task: "A" (Verification: Verify in browser/code).'],
  ["a step that has failed, when all others are done", [step("A", "failed"), step("B", "done")], "Fix the cart", 'the next unfinished task: "A" (Verification: Verify in browser/code).'],
  ["the last task, when all steps are done", [step("A", "done")], "Fix the cart", 'Resume unfinished task on project "Tea": Fix the cart'],
  ["the last task, where nobody has planned any steps", [step("Workspace initialized for Tea", "in_progress")], "Fix the cart", 'Resume unfinished task on project "Tea": Fix the cart'],
  ["the plans, without either", [], "", "and continue the next unfinished milestone."],
])("goes on with %s", (_case, checklist, lastTaskPrompt, end) => {
  // Compares only the end, where the chosen task stands.
  expect(resumePrompt({ ...shop, checklist, lastTaskPrompt }).endsWith(end)).toBe(true);
});

// The first and last rows share a usual step in progress; only the checkpoint in the first lets it
// count as settled.
it.each([
  ["each planned step is done", [step("A", "done"), step("Workspace initialized for Tea", "in_progress")], "Fix the cart", true],
  ["a planned step is open", [step("A", "failed"), step("B", "done")], "Fix the cart", false],
  ["nobody has worked on it", [step("Workspace initialized for Tea", "in_progress")], undefined, false],
])("may be called completed or not where %s", (_case, checklist, lastCheckpointStep, expected) => {
  expect(isWorkedOff({ checklist, lastCheckpointStep, queuedTasks: [] })).toBe(expected);
  // One queued task must turn every row to false.
  expect(isWorkedOff({ checklist, lastCheckpointStep, queuedTasks: ["Send the invoice"] })).toBe(false);
});
