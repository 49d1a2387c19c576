import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { callInPage } from "../../page/script-methods.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { pressOf } from "../press/press-of-step.ts";
import type { ToolStep } from "../tool-step.ts";

/** What the page has put in place of what stood there before the press: "" for what is as it was. */
export interface PlaceNow {
  headings: string;
  beside: string;
  /** What stood chosen in an open list as Enter was pressed. */
  taken: string;
}

const patienceMs = 1000;

/**
 * A page may change under the pointer, as when a message comes in and its conversation opens: what it sends then is for somebody else than it was when the
 * step was aimed. Null where nothing has changed, or nobody can tell: while a page waits to go on to another, it runs no script.
 */
export async function readPlaceNow({ agent, action }: ToolStep, { element, pageHeadings = "" }: StepFacts, sending: readonly HeldRequest[]): Promise<PlaceNow | null> {
  const press = pressOf(action);
  const isSent = sending.some(({ id }) => id > 0) && sending.every(({ cause }) => cause === "script" || cause === "counter");
  if (!press || !isSent) return null;
  const read = await callInPage(agent, "readPlace", [press, element.id], { timeoutMs: patienceMs, frame: agent.lastElementFrames.get(element.id) ?? [] });
  if (!read.ok || !read.value) return null;
  const unlike = (now: string, before: string) => (now === before ? "" : now);
  const place = { headings: unlike(read.value.headings, pageHeadings), beside: unlike(read.value.beside, element.beside), taken: read.value.taken };
  return place.headings || place.beside || place.taken ? place : null;
}
