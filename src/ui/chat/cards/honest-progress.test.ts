/*
 * Rows of steps, running state and plan counts go through computeHonestProgress, and toMatchObject
 * compares just the fields a row names, so each row pins one rule and leaves the rest of the
 * result open.
 */
import { expect, it } from "vitest";
import { computeHonestProgress, type PlanProgress } from "./honest-progress.ts";

/**
 * Titles count from 1, so the third status belongs to "step 3".
 */
const steps = (...statuses: string[]) => statuses.map((status, index) => ({ title: `step ${index + 1}`, status }));

// Worked out: 2 of 3 is 66.7, rounded to 67; 9 of 4 would be 225 and is held at 100.
it.each<[string, ReturnType<typeof steps>, boolean, PlanProgress | undefined, object]>([
  ["counts what is done or skipped", steps("done", "skipped", "in_progress", "failed"), true, undefined, { mode: "deterministic", completedSteps: 2, totalSteps: 4, percent: 50, activeStepTitle: "step 3", planPercent: null, planLabel: null }],
  ["rounds", steps("done", "done", "pending"), false, undefined, { percent: 67, activeStepTitle: null }],
  ["claims nothing without steps", [], true, { completedCount: 1, totalActionableCount: 0 }, { mode: "indeterminate", percent: null, planPercent: null }],
  ["shows the plan of an idle task", [], false, { completedCount: 3, totalActionableCount: 12 }, { mode: "idle", planLabel: "Overall Plan: 3/12 milestones · 25%" }],
  ["stays within the bar", [], false, { completedCount: 9, totalActionableCount: 4 }, { planPercent: 100 }],
])("%s", (_rule, list, isRunning, plan, expected) => {
  expect(computeHonestProgress(list, isRunning, plan)).toMatchObject(expected);
});
