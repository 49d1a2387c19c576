// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import { projectForTask } from "#agent/ide-bridge/bridge-state.ts";
import { getCardScopeLock } from "#conversation/limits/card-scope-lock.ts";
import { getExecutionMode, setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { patchActiveVisualCard, setActiveVisualCard } from "#workbench/card-context/card-context-store.ts";
import { startCardLockBinding } from "#workbench/card-context/card-lock-binding.ts";
import { projectAtWork, takeTaskFacts } from "./take-task-facts.ts";

afterEach(() => {
  setTaskAtWork(null);
  setExecutionMode("act");
});

it("holds a task to a stricter wish at once, and to a looser one from the next task on", () => {
  const stop = startCardLockBinding();
  setActiveVisualCard({ cardId: "jobs", title: "Jobs", files: ["src/jobs.tsx"] });
  const task = takeTaskFacts({ sessionId: "here", ownersWords: "Look after the shop" });
  setTaskAtWork(task);
  setExecutionMode("plan");
  patchActiveVisualCard({ scopeLockEnabled: true });
  setExecutionMode("act");
  // What he turns to next doesn't concern it.
  setActiveVisualCard({ cardId: "bills", files: ["src/bills.tsx"] });
  patchActiveVisualCard({ scopeLockEnabled: false });
  expect(task).toMatchObject({ executionMode: "plan", card: { cardId: "jobs" }, cardLock: { cardTitle: "Jobs", allowedFiles: ["src/jobs.tsx"] } });
  expect(getExecutionMode()).toBe("plan");

  setTaskAtWork(null);
  expect([getExecutionMode(), getCardScopeLock()]).toEqual(["act", null]);
  stop();
});

it("leaves the part of the app out of what he asks in a chat of no project", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Shop", projectName: "Shop", projectPath: "/shop" });
  setActiveVisualCard({ cardId: "cart", files: ["src/Cart.tsx"], scopeLockEnabled: true });
  const cardOf = () => takeTaskFacts({ sessionId: "here", ownersWords: "What is the weather like?" }).card?.cardId;
  expect(cardOf()).toBe("cart");
  projectHub.setProjectAside();
  expect(cardOf()).toBeUndefined();
  await projectHub.selectProject(projectHub.getState().projects[0]?.id ?? "");
  expect(cardOf()).toBe("cart");
});

it("works in the folder of the part of the app that the owner has sent it for, also when he turns to another", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Shop", projectName: "Shop", projectPath: "/shop" });
  setActiveVisualCard({ cardId: "cart", activeWorktreePath: "/trees/cart" });
  const task = takeTaskFacts({ sessionId: "here", ownersWords: "Bigger" });
  setTaskAtWork(task);
  setActiveVisualCard({ cardId: "bills", activeWorktreePath: "/trees/bills" });
  expect([task.project?.path, projectAtWork()?.path, projectForTask({ projectInfo: null })?.path]).toEqual(["/trees/cart", "/trees/cart", "/shop"]);
});
