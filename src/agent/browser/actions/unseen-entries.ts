import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { callInFrames } from "../page/call-in-frames.ts";
import { entriesSentBy } from "./describe-step.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { pageInFront } from "./press/can-hold.ts";
import { pressesButton, pressOf } from "./press/press-of-step.ts";
import { stepSoFar } from "./step-so-far.ts";
import type { ToolStep } from "./tool-step.ts";

const patienceMs = 1500;

/** By task, the pages in which something may have been done that nobody has looked at, as the host numbers them. */
const unseenIn = new WeakMap<TaskFacts, Set<number>>();

/** To be called with each step in a page that runs without anybody's look. */
export function noteUnseenEntry({ agent, action, task }: ToolStep, { isOwnersStep }: Pick<StepFacts, "isOwnersStep">): void {
  const mayChange = pressOf(action) !== null || action.tool === "press_key";
  const page = mayChange && !isOwnersStep ? pageInFront(agent) : null;
  if (page === null) return;
  unseenIn.set(task, new Set([...(unseenIn.get(task) ?? []), page]));
}

/** To be called when a look, or the owner, has let a page send something: whoever judged that has read its form. */
export function noteSeenEntries({ agent, task }: ToolStep): void {
  const page = pageInFront(agent);
  if (page !== null && unseenIn.get(task)?.delete(page)) void callInFrames(page, "forgetEntries", [], patienceMs);
}

/** To be called when a press has run in `page`, and nothing that it sends was held back. `isSeen`: a look, or the owner, has judged the press itself. */
export function noteSentEntries({ action, task }: ToolStep, facts: StepFacts, { page, isSeen }: { page: number | null; isSeen: boolean }): void {
  if (page === null || !pressesButton(action)) return;
  if (isSeen && entriesSentBy(action, facts)) void callInFrames(page, "forgetEntries", [], patienceMs);
  else void callInFrames(page, "forgetSent", [stepSoFar(task).hasSent === "yes"], patienceMs);
}

export function takeUnseenPages(task: TaskFacts): number[] {
  const pages = [...(unseenIn.get(task) ?? [])];
  unseenIn.delete(task);
  return pages;
}
