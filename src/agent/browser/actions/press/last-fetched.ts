import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { shorten } from "#common/text/shorten.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { partsOf, recordsIn } from "./request-parts.ts";

const longestAddress = 200;

/** By task, the page on which a press has last fetched a record without leaving it, and which. */
const lastBy = new WeakMap<TaskFacts, { page: string; fetched: string }>();

/** A key that goes along each time names nothing. */
function namesRecord(request: HeldRequest): boolean {
  const { path, parts } = partsOf(request);
  return recordsIn(path).length > 0 || parts.some(({ value }) => withoutChance(value) !== "…");
}

/** To be called with what a press fetches only to show it. */
export function noteFetched(task: TaskFacts, { currentUrl, element }: StepFacts, requests: readonly HeldRequest[]): void {
  const last = requests.findLast((request) => request.cause === "script" && !request.isByItself && namesRecord(request));
  const button = element.button || element.label;
  if (last) lastBy.set(task, { page: currentUrl, fetched: `${last.method} ${shorten(decoded(last.url), longestAddress)}${button && `, by a press on ${JSON.stringify(shorten(button, longestAddress))}`}` });
}

/** "Reset" without a word of whose data: many a site means what was looked at last, whatever the page's headings still say. "" for nothing to tell. */
export function tellLastFetched(task: TaskFacts, { currentUrl }: StepFacts, sending: readonly HeldRequest[]): string {
  const last = lastBy.get(task);
  const isOpen = sending.some((request) => request.method !== "GET" && !request.isByItself && !namesRecord(request));
  return last?.page === currentUrl && isOpen ? `The request names no record. Its site may mean what was fetched last, and not what the headings say: ${last.fetched}` : "";
}
