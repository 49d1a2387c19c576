// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { upsertPlanArtifact } from "#plans/store/save-plan.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { taskTools } from "./task-tools.ts";

it("ticks a step of the plan without another version of it", async () => {
  const context = { logActivity: () => {}, signal: new AbortController().signal, task: currentTask() } as unknown as ExtendedToolContext;
  const tick = (stepId: string) => taskTools.set_task_checklist({ tool: "set_task_checklist", stepId, status: "done" }, context);
  expect(await tick("plan_step_1")).toContain("No plan is open");
  await upsertPlanArtifact({ planId: "tea", markdown: "# Tea\n\n- [ ] Buy it\n- [ ] Make it\n" });
  expect(await tick("plan_step_2")).toBe('✅ "Make it" is done (1 of 2 steps are done).');
  expect(await tick("plan_step_3")).toContain("has no plan_step_3");
  expect(await fetchPlanArtifact("tea")).toMatchObject({ version: 1, completedSteps: 1, status: "in_progress" });
});
