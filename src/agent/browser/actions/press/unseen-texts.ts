import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { typedIn } from "../second-look/steps-done.ts";
import { lettersAndDigits } from "./request-parts.ts";

/** By task, texts that nobody has looked at as they were typed: that waits for what the page sends of them. */
const unseenBy = new WeakMap<TaskFacts, Set<string>>();

export function noteUnseen(task: TaskFacts, text: string): void {
  unseenBy.set(task, (unseenBy.get(task) ?? new Set()).add(text));
}

/** To be called with what a look has seen, once it was found to be asked for. */
export function noteSeen(task: TaskFacts, requests: readonly HeldRequest[]): void {
  for (const text of unseenBy.get(task) ?? []) if (requests.some((request) => holds(request, text))) unseenBy.get(task)?.delete(text);
}

export function holdsUnseen(task: TaskFacts, request: HeldRequest): boolean {
  return [...(unseenBy.get(task) ?? [])].some((text) => holds(request, text));
}

/** What the agent has typed, as far as somebody has judged it: no other text may stand in a request that nobody looks at. */
export function judgedTexts(task: TaskFacts): string[] {
  return typedIn(task).filter((text) => !unseenBy.get(task)?.has(text));
}

function holds({ url, body }: HeldRequest, text: string): boolean {
  return [url, body].some((sent) => lettersAndDigits(decoded(sent.replaceAll("+", " ").replace(/\\[nrt]/g, " "))).includes(lettersAndDigits(text)));
}
