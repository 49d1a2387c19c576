import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "../guards/step-guards.ts";

/** A step in a page that is a matter with others, such as a text that goes into one of several fields. */
export interface Entry {
  action: AgentAction;
  facts: StepFacts;
}

/** By task, the entries that were found to be asked for together with one before them. */
const foundBy = new WeakMap<TaskFacts, Set<string>>();

/** By task, how often a look has come to that about a step of one name. */
const findingsBy = new WeakMap<TaskFacts, Map<string, number>>();

export function keepFound(task: TaskFacts, entries: readonly Entry[]): void {
  foundBy.set(task, new Set([...(foundBy.get(task) ?? []), ...entries.map(nameOf)]));
  for (const entry of entries) noteFinding(task, entry);
}

export function noteFinding(task: TaskFacts, entry: Entry): void {
  const findings = findingsBy.get(task) ?? new Map<string, number>();
  findingsBy.set(task, findings.set(nameOf(entry), (findings.get(nameOf(entry)) ?? 0) + 1));
}

/** Equal for two presses of one name until the next look at such a one: a queue shows another person behind the same button. */
export function findingOf(task: TaskFacts, entry: Entry): string {
  return `${findingsBy.get(task)?.get(nameOf(entry)) ?? 0} ${nameOf(entry)}`;
}

export function wasFoundBefore(task: TaskFacts, entry: Entry): boolean {
  return foundBy.get(task)?.has(nameOf(entry)) === true;
}

/** Sent off with Enter, the same text is another matter. */
function nameOf({ action, facts: { currentUrl, element, typedText } }: Entry): string {
  const { id, label, button, beside } = element;
  return JSON.stringify([currentUrl, action.tool, id, label, button, beside, typedText, actionText(action, "text", "option", "value"), action.submit]);
}
