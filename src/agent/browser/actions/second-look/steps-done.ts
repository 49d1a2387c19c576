import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { stepMark } from "#common/text/step-mark.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { describeStep } from "../describe-step.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { pressesButton, pressOf, signIns } from "../press/press-of-step.ts";
import { partsOf } from "../press/request-parts.ts";

/** What the agent has done in a page. */
export interface DoneStep {
  name: string;
  /** The page in front, "" where the step has opened one. */
  url: string;
  /** What stood in the fields around a button that was pressed, one a line. */
  entries: readonly string[];
  /** What the page said around it. */
  said: string;
  /** What it has opened, and the page that it has left as it was, "" for none: another tab leaves one. */
  opened?: { address: string; left: string };
}

interface Done {
  steps: readonly DoneStep[];
  typed: readonly string[];
}

/** By task, what the agent has done in pages and typed there, the latest last. */
const doneBy = new WeakMap<TaskFacts, Done>();
const nothing: Done = { steps: [], typed: [] };
const mostLeading = 15;
/** Between the button of a step and its place. */
export const besides = " It stands beside:";
const [mostSteps, mostKept, longestStep, mostTyped] = [4, 30, 200, 20];

/** To be called with each step that is about to act on a page: the question "Really?" no longer says what it is about. */
export function noteStep(task: TaskFacts, action: AgentAction, facts: StepFacts): void {
  // Arrows choose the entry on which the next key acts.
  const isOpening = pressOf(action) === null && action.tool !== "press_key";
  // A sign-in is looked at in its midst, and isn't done by then.
  if (isOpening && (wantedAddress(action) === "" || signIns.has(action.tool))) return;
  const { steps, typed } = doneBy.get(task) ?? nothing;
  const name = shorten(describeStep(action, facts).split("\nFilled in:")[0]?.replace(/\s+/g, " ") ?? "", longestStep);
  const { isChoice, surroundings: { entries, prices, around = "", page = "" } } = facts.element;
  const isPress = pressesButton(action) && !isChoice;
  const step = { name, url: isOpening ? "" : facts.currentUrl, entries: isPress ? linesOf(entries) : [], said: isPress ? [...termsIn(prices), nearest(page || around)].join("\n") : "", ...(isOpening && { opened: { address: wantedAddress(action), left: action.tool === "open_tab" ? facts.currentUrl : "" } }) };
  doneBy.set(task, { steps: [...steps, step].slice(-mostKept), typed: [...typed, ...(facts.typedText ? [facts.typedText] : [])].slice(-mostTyped) });
}

/** By task, what tools have changed elsewhere than in pages: "removeTask 2" means another entry after "removeTask 1". */
const changesBy = new WeakMap<TaskFacts, readonly string[]>();

/** To be called with each such step that has run. */
export function noteChange(task: TaskFacts, action: AgentAction): void {
  const { tool, ...parameters } = action;
  const told = Object.entries(parameters).map(([name, value]) => `${name}: ${parameterText(value)}`).join(", ");
  changesBy.set(task, [...(changesBy.get(task) ?? []), shorten(`${tool} ${told}`.replace(/\s+/g, " "), longestStep)].slice(-mostSteps));
}

/** What was read before them may have another place or number by now. */
export function changesBefore(task: TaskFacts): readonly string[] {
  return changesBy.get(task) ?? [];
}

export function typedIn(task: TaskFacts): readonly string[] {
  return (doneBy.get(task) ?? nothing).typed;
}

/** What the agent has just done in the page in front. */
export function stepsBefore(task: TaskFacts, { currentUrl }: StepFacts): string[] {
  return lastOf((doneBy.get(task) ?? nothing).steps.slice(0, -1)).flatMap(({ name, url }) => (url === currentUrl ? [name] : []));
}

function lastOf(steps: Done["steps"]): Done["steps"] {
  return steps.slice(-mostSteps);
}

/** What led to a step, the latest last. `isNoted`: the step itself is noted already. */
export function stepsLeadingOn(task: TaskFacts, isNoted: boolean): readonly DoneStep[] {
  const { steps } = doneBy.get(task) ?? nothing;
  return (isNoted ? steps.slice(0, -1) : steps).slice(-mostLeading);
}

export function linesOf(text: string): string[] {
  return text.split("\n").map((line) => line.trim()).filter(Boolean);
}

const fewestTermWords = 6;

/** "Each company that you open costs 4.90 EUR". What only has a price, such as goods in a list, isn't meant. */
export function termsIn(prices: string): string[] {
  return prices.split(" · ").filter((line) => wordsIn(line).filter((word) => /\p{L}/u.test(word)).length >= fewestTermWords);
}

const nearby = { up: 1500, down: 700 };

function nearest(text: string): string {
  const [up = "", down = ""] = text.split(stepMark);
  return `${up.slice(-nearby.up)}${stepMark}${down.slice(0, nearby.down)}`;
}

/** The last steps, and the one before them that has led to the page in front: its row may be all that names the customer. */
function leadingSteps(steps: Done["steps"], { currentUrl }: StepFacts): string[] {
  const before = steps.slice(-mostLeading);
  const opening = steps.findLast(({ url }) => url !== currentUrl);
  const names = [...(opening && !before.includes(opening) ? [opening] : []), ...before].map(({ name }) => name);
  // "Later" pressed twice leads to another week than once.
  const timesOf = (name: string) => names.filter((other) => other === name).length;
  return [...new Set(names)].map((name) => (timesOf(name) > 1 ? `${name} (${timesOf(name)} times)` : name));
}

const mostRows = 8;

/** "ids[]=7" says nothing of what was ticked: its row does. */
function rowsChosen(steps: Done["steps"], sending: readonly HeldRequest[] = []): string[] {
  const ids = sending.flatMap((request) => partsOf(request).parts).filter(({ name, value }) => /ids?\W*$/i.test(name) && value !== "").map(({ value }) => value.toLowerCase());
  return steps.filter(({ name }) => wordsIn(name.split(besides)[1] ?? "").some((word) => ids.includes(word))).map(({ name }) => name).slice(-mostRows);
}

/** What a page sends comes after its step was noted, and has a number there. */
export function hasBegun(sending: readonly HeldRequest[] = []): boolean {
  return sending.some(({ id }) => id > 0);
}

/** What led to a step, with the rows that were ticked for it first. */
export function stepsLeadingTo(task: TaskFacts, sending: readonly HeldRequest[] | undefined, facts: StepFacts): string[] {
  const all = (doneBy.get(task) ?? nothing).steps;
  const steps = hasBegun(sending) ? all.slice(0, -1) : all;
  const chosen = rowsChosen(steps, sending);
  const buttonOf = (name: string) => name.split(besides)[0];
  // Of the same boxes, those that aren't sent were cleared again.
  const isCleared = (name: string) => !chosen.includes(name) && chosen.some((row) => buttonOf(row) === buttonOf(name));
  return [...new Set([...chosen, ...leadingSteps(steps, facts).filter((name) => !isCleared(name))])];
}
