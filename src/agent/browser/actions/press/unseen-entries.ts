import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { callInTab } from "../../page/call-in-tab.ts";
import { entriesSentBy } from "../describe-step.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { ToolStep } from "../tool-step.ts";
import { pressesButton, pressOf } from "./press-of-step.ts";

const patienceMs = 1500;

/** By task, the tabs in which something may have been filled in that nobody has looked at. */
const unseenIn = new WeakMap<TaskFacts, Set<string>>();

/** To be called with each step in a page that runs without anybody's look. */
export function noteUnseenEntry({ agent, action, task }: ToolStep, { isOwnersStep, isInChrome }: StepFacts): void {
  if (pressOf(action) !== null && !isOwnersStep && !isInChrome) unseenIn.set(task, (unseenIn.get(task) ?? new Set()).add(agent.activeTabId));
}

/** To be called when a look, or the owner, has let a page send something: whoever judged that has read its form. */
export function noteSeenEntries({ agent, task }: ToolStep): void {
  // That of the owner's own Chrome is none of these.
  const isHere = agent.viewMode !== "chrome" && unseenIn.get(task)?.delete(agent.activeTabId);
  const page = isHere ? agent.getActiveWebview() : null;
  if (page) void callInTab(page, "forgetEntries", [], patienceMs);
}

/** To be called when a press has run in `page`, and nothing that it sends was held back. `isSeen`: a look, or the owner, has judged the press itself. */
export function noteSentEntries({ action }: ToolStep, facts: StepFacts, { page, isSeen }: { page: DockedWebviewElement | null; isSeen: boolean }): void {
  if (!page || facts.isInChrome || !pressesButton(action)) return;
  void callInTab(page, isSeen && entriesSentBy(action, facts) ? "forgetEntries" : "forgetSent", [], patienceMs);
}

export function takeUnseenTabs(task: TaskFacts): string[] {
  const tabs = [...(unseenIn.get(task) ?? [])];
  unseenIn.delete(task);
  return tabs;
}
