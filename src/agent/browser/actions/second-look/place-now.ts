import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { callInPage } from "../../page/script-methods.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { pressOf } from "../press/press-of-step.ts";
import type { ToolStep } from "../tool-step.ts";

/** What the page has put in place of what stood there before the press: "" for what is as it was. */
export interface PlaceNow {
  headings: string;
  beside: string;
  /** What stands otherwise in its fields, one a line. Many a field is changed by the page as it is left. */
  entries: string;
  /** What stood chosen in an open list as Enter was pressed. */
  taken: string;
}

const patienceMs = 1000;

/**
 * A page may change under the pointer, as when a message comes in and its conversation opens: what it sends then is for somebody else than it was when the
 * step was aimed. Null where nothing has changed, or nobody can tell: while a page waits to go on to another, it runs no script.
 */
export async function readPlaceNow({ agent, action }: ToolStep, { element, typedText, pageHeadings = "" }: StepFacts, sending: readonly HeldRequest[]): Promise<PlaceNow | null> {
  const press = pressOf(action);
  const isSent = sending.some(({ id }) => id > 0) && sending.every(({ cause }) => cause === "script" || cause === "counter");
  if (!press || !isSent) return null;
  const read = await callInPage(agent, "readPlace", [press, element.id], { timeoutMs: patienceMs, frame: agent.lastElementFrames.get(element.id) ?? [] });
  if (!read.ok || !read.value) return null;
  const unlike = (now: string, before: string) => (now === before ? "" : now);
  const told = element.surroundings.entries.split("\n");
  const isOwn = (entry: string) => entry === element.label || (typedText !== "" && entry.includes(typedText));
  const entries = press === "choose" ? "" : read.value.entries.split("\n").filter((entry) => !told.includes(entry) && !isOwn(entry)).join("\n");
  // What has only gone with its dialog is no change.
  const isShorter = read.value.isClosed && read.value.headings.split(" | ").every((heading) => pageHeadings.split(" | ").includes(heading));
  const place = { headings: isShorter ? "" : unlike(read.value.headings, pageHeadings), beside: unlike(read.value.beside, element.beside), entries, taken: read.value.taken };
  return Object.values(place).some(Boolean) ? place : null;
}
