// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { takeTaskFacts } from "#agent/task/take-task-facts.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { onlyPlan } from "#turn/prepare/mode-of-prompt.ts";
import { PlanModeNote } from "./PlanModeNote.tsx";

// React looks for this flag on the global object; without it, `act` warns that the environment
// isn't set up for it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("shows in its chat that a task only plans, as soon as his words are read, and no longer than that", async () => {
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  const begin = () => takeTaskFacts({ sessionId: "shop", ownersWords: "schau nur mal" });
  // Makes the change within `act`, so that React has rendered what follows from it before the text
  // is read.
  const shown = async (change: () => void) => {
    await act(async () => change());
    return document.body.textContent;
  };
  const showIn = (sessionId: string) => () => root.render(<PlanModeNote sessionId={sessionId} onSend={() => {}} />);
  const task = begin();
  setTaskAtWork(task);
  expect(await shown(showIn("shop"))).toBe("");
  // The task is already at work when it turns to planning: the note has to hear of that by itself,
  // as nothing renders it from outside here.
  expect(await shown(() => onlyPlan(task))).toContain("Plan mode, read-only");
  expect(await shown(showIn("garden"))).toBe("");
  expect(await shown(showIn("shop"))).toContain("Plan mode, read-only");
  expect(await shown(() => setTaskAtWork(null))).toBe("");
  // A new task with the same words starts without plan mode, so the note of the one before must
  // not come back.
  expect(await shown(() => setTaskAtWork(begin()))).toBe("");
  setTaskAtWork(null);
  await act(async () => root.unmount());
});
