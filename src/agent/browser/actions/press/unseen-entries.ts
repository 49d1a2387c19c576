import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { pressOf } from "./press-of-step.ts";

/** By task, the tabs in which something may have been filled in that nobody has looked at. */
const unseenIn = new WeakMap<TaskFacts, Set<string>>();

/** To be called with each step in a page that runs without anybody's look. */
export function noteUnseenEntry({ agent, action, task }: ToolStep, { isOwnersStep, isInChrome }: StepFacts): void {
  if (pressOf(action) !== null && !isOwnersStep && !isInChrome) unseenIn.set(task, (unseenIn.get(task) ?? new Set()).add(agent.activeTabId));
}

/** To be called when a look, or the owner, has let a page send something: whoever judged that has read its form. */
export function noteSeenEntries({ agent, task }: ToolStep): void {
  unseenIn.get(task)?.delete(agent.activeTabId);
}

export function takeUnseenTabs(task: TaskFacts): string[] {
  const tabs = [...(unseenIn.get(task) ?? [])];
  unseenIn.delete(task);
  return tabs;
}
