import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "../guards/step-guards.ts";

/** A text that the agent writes into a field. */
export interface Entry {
  action: AgentAction;
  facts: StepFacts;
}

/** By task, the entries that were found to be asked for together with one before them. */
const foundBy = new WeakMap<TaskFacts, Set<string>>();

export function keepFound(task: TaskFacts, entries: readonly Entry[]): void {
  foundBy.set(task, new Set([...(foundBy.get(task) ?? []), ...entries.map(nameOf)]));
}

export function wasFoundBefore(task: TaskFacts, entry: Entry): boolean {
  return entry.action.tool === "type" && foundBy.get(task)?.has(nameOf(entry)) === true;
}

/** Sent off with Enter, the same text is another matter. */
function nameOf({ action, facts: { currentUrl, element, typedText } }: Entry): string {
  return JSON.stringify([currentUrl, element.id, element.label, typedText, action.submit]);
}
