import { wordsIn } from "#common/text/words-in.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import type { ToolStep } from "./tool-step.ts";

type Press = Pick<ToolStep, "action" | "task">;

/** By task, the buttons of pages of which a look has found that he wants them pressed, before anything could be held. */
const askedIn = new WeakMap<TaskFacts, Set<string>>();

/** To be called when a look has found that, for a page that keeps what it shows in the browser alone, or sends it where nothing can wait. */
export function noteAskedKind({ action, task }: Press, facts: StepFacts): void {
  askedIn.set(task, (askedIn.get(task) ?? new Set()).add(kindOf(action.tool, facts)));
}

/** Whether a press is of such a kind, and whatever tells it from the one that was seen stands in the owner's own words: "tick tea and bread". */
export function isOfAskedKind({ action, task }: Press, facts: StepFacts): boolean {
  if (askedIn.get(task)?.has(kindOf(action.tool, facts)) !== true) return false;
  const { beside, surroundings: { entries } } = facts.element;
  const said = ` ${wordsIn(task.ownersWords).join(" ")} `;
  const told = [beside, ...entries.split("\n").map((line) => line.replace(/^.*?: /, ""))].map((text) => wordsIn(text).join(" ")).filter(Boolean);
  return told.length > 0 && told.every((text) => said.includes(` ${text} `));
}

function kindOf(tool: string, { currentUrl, element: { button, label } }: StepFacts): string {
  const { origin = "", pathname = "" } = URL.parse(currentUrl) ?? {};
  return [tool, origin + pathname, button || label].join("\n");
}
