import { isLocalDevUrl } from "#common/net/local-server.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { isFreeAddress, mayAct } from "../guards/free-by-fact.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { typedIn } from "../second-look/deed-of-step.ts";
import { isKnownReading } from "./known-readings.ts";

/** By task, what the owner or a second look has let go: the same may leave again. */
const allowedBy = new WeakMap<TaskFacts, Set<string>>();

export function keepAllowed(requests: readonly HeldRequest[], task: TaskFacts): void {
  const allowed = allowedBy.get(task) ?? new Set();
  allowedBy.set(task, allowed);
  for (const request of requests) if (!isDeletion(request)) allowed.add(nameOf(request));
}

/** Whether nobody has to look at what a page sends: a plain link was followed, it is known to read only, or it was let go before. */
export function isAllowed(request: HeldRequest, task: TaskFacts, facts: StepFacts): boolean {
  const { cause, method, url } = request;
  if (facts.testsOwnApp && isLocalDevUrl(url)) return true;
  if (isDeletion(request)) return false;
  const isPlainLink = cause === "link" && method === "GET";
  const { address, button } = facts.element;
  const isFree = url === address ? !mayAct(url, button) : isFreeAddress(url, facts, button);
  return (isPlainLink && isFree) || isKnownReading(request, typedIn(task)) || allowedBy.get(task)?.has(nameOf(request)) === true;
}

/** Forms can't use that method, so some name it in a field. */
export function isDeletion({ method, body }: HeldRequest): boolean {
  return method === "DELETE" || /_method\W{1,4}delete/i.test(body);
}

function nameOf({ method, url, body }: HeldRequest): string {
  return `${method} ${url}\n${body}`;
}
