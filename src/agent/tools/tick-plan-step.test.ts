// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { keepPlanInRequest } from "#plans/store/plan-prompt.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { taskTools } from "./task-tools.ts";

const context = { logActivity: () => {}, signal: new AbortController().signal, task: currentTask() } as unknown as ExtendedToolContext;
const tick = (stepId: string) => taskTools.set_task_checklist({ tool: "set_task_checklist", stepId, status: "done" }, context);

it("ticks a step of the plan without another version of it", async () => {
  expect(await tick("plan_step_1")).toContain("No plan is open");
  await upsertPlanArtifact({ planId: "tea", markdown: "# Tea\n\n- [ ] Buy it\n- [ ] Make it\n- [ ] Drink it\n- [ ] Wash the pot\n" });
  expect(await tick("plan_step_2")).toBe('✅ "Make it" is done (1 of 4 steps are done).');
  expect(await tick("drink it")).toBe('✅ "Drink it" is done (2 of 4 steps are done).');
  expect(await tick("wash pot")).toBe('✅ "Wash the pot" is done (3 of 4 steps are done).');
  expect(await tick("plan_step_5")).toContain("has no plan_step_5");
  expect(await tick("step_1")).toContain("Nothing was ticked");
  expect(await fetchPlanArtifact("tea")).toMatchObject({ version: 1, completedSteps: 3, status: "in_progress" });
});

it("ticks the step that the model has read, though the owner has changed the plan since", async () => {
  const save = (markdown: string) => upsertPlanArtifact({ planId: "tea", markdown, source: "user_edit" });
  await save("# Tea\n\n- [ ] Buy it\n- [ ] Make it\n");
  keepPlanInRequest(context.task.sessionId, "");
  await save("# Tea\n\n- [ ] Boil water\n- [ ] Buy it\n");
  expect(await tick("plan_step_1")).toContain('"Buy it" is done');
  expect(await tick("plan_step_2")).toContain("isn't in the plan any more");
  expect(await tick("the kettle")).toContain('open steps: "Boil water".');
});

it("ticks the next of the steps that are called alike", async () => {
  await upsertPlanArtifact({ planId: "tea", markdown: "# Tea\n\n## Phase 1\n- [ ] Run the tests\n\n## Phase 2\n- [ ] Run the tests\n", source: "user_edit" });
  keepPlanInRequest(context.task.sessionId, "");
  await tick("run the tests");
  keepPlanInRequest(context.task.sessionId, "");
  expect(await tick("run the tests")).toContain("2 of 2 steps are done");
});
