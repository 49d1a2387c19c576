// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import { getCardScopeLock, setCardScopeLock } from "#conversation/limits/card-scope-lock.ts";
import { getExecutionMode, setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { takeTaskFacts } from "./take-task-facts.ts";

afterEach(() => {
  setTaskAtWork(null);
  setExecutionMode("act");
  setCardScopeLock(null);
});

it("holds a task to a stricter wish at once, and to a looser one from the next task on", () => {
  const task = takeTaskFacts({ sessionId: "here", ownersWords: "Look after the shop" });
  setTaskAtWork(task);
  setExecutionMode("plan");
  setCardScopeLock({ enabled: true, cardTitle: "Jobs", allowedFiles: ["src/jobs.tsx"] });
  setExecutionMode("act");
  setCardScopeLock(null);
  expect(task).toMatchObject({ executionMode: "plan", cardLocks: [{ cardTitle: "Jobs" }] });
  expect(getExecutionMode()).toBe("plan");

  setTaskAtWork(null);
  expect([getExecutionMode(), getCardScopeLock()]).toEqual(["act", null]);
});
