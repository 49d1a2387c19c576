import { wordsIn } from "#common/text/words-in.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { callInFrames } from "../page/call-in-frames.ts";
import { entriesSentBy } from "./describe-step.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { pageInFront } from "./press/can-hold.ts";
import { pressesButton, pressOf } from "./press/press-of-step.ts";
import { stepSoFar } from "./step-so-far.ts";
import type { ToolStep } from "./tool-step.ts";

const patienceMs = 1500;

/**
 * By task, the pages in which something may have been done that nobody has looked at, as the host numbers them. With what tells the records there from
 * others, such as "771".
 */
const unseenIn = new WeakMap<TaskFacts, Map<number, Set<string>>>();

/** To be called with each step in a page that runs without anybody's look. */
export function noteUnseenEntry({ agent, action, task }: ToolStep, { isOwnersStep, element, typedText }: StepFacts): void {
  const mayChange = pressOf(action) !== null || action.tool === "press_key";
  const page = mayChange && !isOwnersStep ? pageInFront(agent) : null;
  if (page === null) return;
  const pages = unseenIn.get(task) ?? new Map<number, Set<string>>();
  unseenIn.set(task, pages.set(page, new Set([...(pages.get(page) ?? []), ...tellingWords(element, typedText)])));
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

export function takeUnseenPages(task: TaskFacts): { page: number; words: ReadonlySet<string> }[] {
  const pages = [...(unseenIn.get(task) ?? [])];
  unseenIn.delete(task);
  return pages.map(([page, words]) => ({ page, words }));
}

/** The numbers, and the names in its row. What a button or a tab is called stands in many a setting. */
function tellingWords({ label, beside }: StepFacts["element"], typedText: string): string[] {
  const numbers = wordsIn(`${label} ${beside}`).filter((word) => /\d{2}/.test(word));
  const names = (beside.match(/\p{Lu}\p{L}{2,}/gu) ?? []).join(" ");
  return [...numbers, ...wordsIn(`${names} ${typedText}`).filter((word) => word.length > 2)];
}
