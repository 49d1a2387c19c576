/*
 * Plays two tasks of one chat against the notes on field values. The first value noted for a field
 * outlasts later writes, and a secret field leaves no trace.
 */
import { expect, it } from "vitest";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { fieldsBeforeIn, noteFieldBefore } from "./fields-before.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import type { ToolStep } from "./tool-step.ts";

it("knows what the fields held before a task wrote there, without secrets", () => {
  const write = (task: object, label: string, entries: string, isSecretField = false) =>
    noteFieldBefore({ action: { tool: "type" }, task } as ToolStep, { element: { label, isSecretField, surroundings: { entries } } } as StepFacts);
  const task = { sessionId: "music" } as TaskFacts;
  write(task, "Time", "Day: Monday\nTime: 16:00");
  write(task, "Time", "Day: Monday\nTime: 16:30");
  // No entry begins with "Note", so its value is noted as "", which fieldsBeforeIn leaves out.
  write(task, "Note", "Day: Monday");
  write(task, "Door code", "Door code: 4711", true);
  expect(fieldsBeforeIn("music")).toBe('Time: "16:00"');
  // Tasks are told apart by identity: this new object has the same sessionId, yet the earlier
  // task's "Time" is dropped.
  write({ sessionId: "music" }, "Day", "Day: Monday");
  expect(fieldsBeforeIn("music")).toBe('Day: "Monday"');
});
