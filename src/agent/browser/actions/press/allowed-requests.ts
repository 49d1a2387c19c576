import { hasSameAccounts } from "#common/net/public-site.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { wrongAccountOf } from "../guards/account-guard.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { isFoundAsked } from "../judge-step.ts";
import { pressOf } from "./press-of-step.ts";
import type { ToolStep } from "../tool-step.ts";
import { wasFoundBefore } from "../second-look/found-entries.ts";
import { pathOf } from "./known-readings.ts";
import { judgedTexts } from "./unseen-texts.ts";

/** By task, what the owner or a second look has let go: the same may leave again. */
const allowedBy = new WeakMap<TaskFacts, Set<string>>();

export function keepAllowed(requests: readonly HeldRequest[], { action, task }: ToolStep, facts: StepFacts): void {
  const allowed = allowedBy.get(task) ?? new Set();
  allowedBy.set(task, allowed);
  for (const request of requests) if (!isDeletion(request)) allowed.add(nameOf(request, placeOf(action, facts)));
}

/** Whether the owner or a second look has let the same go from this page. */
export function wasLetGo(request: HeldRequest, { action, task }: ToolStep, facts: StepFacts): boolean {
  return allowedBy.get(task)?.has(nameOf(request, placeOf(action, facts))) === true;
}

/** In what a page only reads. */
export function textsThatDiffer({ task }: Pick<ToolStep, "task">, { currentUrl }: StepFacts): string[] {
  return [...judgedTexts(task), pathOf(currentUrl)];
}

/** A look has found that the owner wants this text in this field. So its site may get it, to save it or to search for it. */
export function passesOnText({ url, body }: HeldRequest, step: ToolStep, facts: StepFacts): boolean {
  const isWanted = pressOf(step.action) === "fill" && facts.typedText !== "" && hasSameAccounts(url, facts.currentUrl) && wasFound(step, facts);
  if (!isWanted) return false;
  const sent = new Set(wordsIn(decoded(`${url} ${body}`.replace(/\\[nrt]|\+/g, " "))));
  return wordsIn(facts.typedText).every((word) => sent.has(word));
}

/** A look has found that the owner wants this step, by itself or with others of the same reply. */
export function wasFound(step: ToolStep, facts: StepFacts): boolean {
  return isFoundAsked(step, facts) || wasFoundBefore(step.task, { action: step.action, facts });
}

/** Forms can't use that method, and some servers don't know it: then a field or a header names it. */
export function isDeletion({ method, headers = "", body }: HeldRequest): boolean {
  return method === "DELETE" || /method[^:\n]*: delete/i.test(headers) || /_method\W{1,4}delete/i.test(body);
}

/** What a link or a redirect leads to. */
export function isOpening({ cause, method }: HeldRequest): boolean {
  return (cause === "link" || cause === "redirect") && method === "GET";
}

/** What may leave from one account, or from the page of one customer, may not from another. */
function placeOf(action: AgentAction, facts: StepFacts): string {
  return `${wrongAccountOf(action, facts)}\n${facts.currentUrl}`;
}

export function nameOf({ method, url, headers = "", body }: HeldRequest, place = ""): string {
  return `${method} ${url}\n${place}\n${headers}\n${body}`;
}
