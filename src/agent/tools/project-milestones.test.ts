// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { completeSteps } from "#bots/manager/checklist.ts";
import { setIntentOverride } from "#conversation/intent/session-intent.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { moveMilestones, tickMilestone, withNewMilestones, withoutDropped } from "./project-milestones.ts";

it("gives a new project the milestones of its first building task, which later tasks only move", async () => {
  const created = await projectHub.createNewProject({ name: "Tea" });
  if (!created.ok) throw new Error(created.error);
  const { project } = created;
  const task = { sessionId: "default_session", project } as TaskFacts;
  const plan = (...steps: string[]) => moveMilestones(task, completeSteps(steps.map((step) => ({ step }))));
  const milestones = () => projectHub.findProject(project.id)?.checklist.map(({ step, status }) => `${step}: ${status}`);

  // No building task is set yet, so moveMilestones returns before it touches the hub, and the two
  // milestones that the project began with stay.
  await plan("Look up the weather");
  expect(milestones()).toHaveLength(2);
  setIntentOverride("software_director_or_qa");
  // Those two are still untouched, so this plan takes their place. None of its steps is in
  // progress, which puts the first pending one to work.
  await plan("Cart", "Checkout");
  expect(milestones()).toEqual(["Cart: in_progress", "Checkout: pending"]);
  // The list is no longer untouched, and this step matches none of its names: no status changes,
  // so nothing is saved.
  await plan("Mend a typo");
  await moveMilestones(task, completeSteps([{ step: "cart", status: "done" }]));
  expect(milestones()).toEqual(["Cart: done", "Checkout: in_progress"]);
  expect(projectHub.findProject(project.id)?.status).toBe("in_progress");
  expect(await tickMilestone(task, "Menu", "done")).toBeNull();
  expect(await tickMilestone(task, "checkout", "done")).toContain('"Checkout" is done');
  expect(projectHub.findProject(project.id)?.status).toBe("completed");

  await projectHub.enqueueTaskForProject(project.id, "Send the invoice");
  const known = projectHub.findProject(project.id)?.checklist ?? [];
  // Done milestones outside the plan come first, then the plan in its own order, then what is
  // still open. "Cart" stays done at its planned place, and "Menu" is the first pending one, so it
  // goes to work.
  expect(withNewMilestones(known, [{ step: "Menu" }, { step: "Cart" }]).map(({ step, status }) => `${step}: ${status}`))
    .toEqual(["Checkout: done", "Menu: in_progress", "Cart: done", "Send the invoice: pending"]);
  expect(withoutDropped(known, [{ step: "send the invoice" }]).map(({ step }) => step)).not.toContain("Send the invoice");
  expect(withNewMilestones([], [{ step: "Menu" }, { step: "Till" }], "## Meilensteine\r\n\r\n1. [x] Menu\r\n2. [ ] Till").map(({ status }) => status)).toEqual(["done", "in_progress"]);

  // Two steps share a name and are told apart by their place among those of that name. Matched by
  // name alone, the last one would take over "done" from the first.
  const tested = completeSteps([{ step: "Run the tests", status: "done" }, { step: "Ship" }, { step: "Run the tests" }]);
  await projectHub.updateProjectChecklist(project.id, tested);
  await moveMilestones(task, tested);
  expect(milestones()).toEqual(["Run the tests: done", "Ship: in_progress", "Run the tests: pending"]);
  // Here a match by name alone would lead both to the same known step, and the Set would leave two
  // of the three.
  expect(withNewMilestones(tested, tested.map(({ step }) => ({ step })))).toHaveLength(3);
});
