import { describe } from "../names.ts";
import { isSecret } from "../secrets.ts";
import { step } from "../step.ts";
import { choices, closestOf, realButtons, senders, textOf } from "./parts.ts";

/** What the agent was about to change, with what stood there each time. */
const before = new Map<HTMLInputElement, { state: string; at: number }[]>();

/** To be called before something is chosen or written. */
export function keepBefore(field: Element): void {
  for (const known of before.keys()) if (!known.isConnected) before.delete(known);
  const { name, type, form } = field as HTMLInputElement;
  // One choice takes another's place.
  const group = type === "radio" && name ? [...document.querySelectorAll(`[type=radio][name="${CSS.escape(name)}"]`)].filter((radio) => (radio as HTMLInputElement).form === form) : [field];
  for (const part of group as HTMLInputElement[]) before.set(part, [...(before.get(part) ?? []), { state: stateOf(part), at: Date.now() }]);
}

/** To be called when a press has ended, and nobody has held back what it sends. */
export function forgetSent(): void {
  for (const field of before.keys()) if (step.sent && [field, field.form].includes(step.sent as HTMLInputElement)) before.delete(field);
  step.sent = undefined;
}

/** To be called when somebody has judged all that stands in the page. */
export function forgetEntries(): void {
  before.clear();
}

/** What the agent has changed in a form since its turn began, and hasn't sent: the owner may do so without reading it again. */
export function readLeftEntries(startedAt: number): string[] {
  return findLeft(startedAt).flatMap(({ field }) => {
    const { label } = describe(field);
    if (isSecret(field) || (field.matches("[type=radio], [role=radio]") && stateOf(field) === "off")) return [];
    return [`${label}: ${(field as Element as HTMLSelectElement).selectedOptions?.[0]?.text ?? stateOf(field).slice(0, 500)}`];
  });
}

/** Gives back what couldn't be changed back. */
export function putBackEntries(startedAt: number): string[] {
  const all = findLeft(startedAt);
  for (const { field, was } of all) {
    if (!field.matches(choices)) write(field, was);
    else if (field.type !== "radio" || was === "on") field.click();
    // No other has been chosen before.
    else if (!all.some((other) => other.field.name === field.name && other.field.form === field.form && other.was === "on")) field.checked = false;
  }
  const left = readLeftEntries(startedAt);
  before.clear();
  return left;
}

interface Left {
  field: HTMLInputElement;
  /** What stood there before the turn. What an earlier one has left is the owner's by now. */
  was: string;
  holder: Element;
}

/** Without a form around it, a short one may be a filter, unless the page has been open since before the turn. */
function findLeft(startedAt: number): Left[] {
  const isOlder = performance.timeOrigin < startedAt;
  const changed = [...before].flatMap(([field, states]) => {
    const was = states.find(({ at }) => at >= startedAt)?.state;
    if (was === undefined || !field.isConnected || stateOf(field) === was) return [];
    const holder = field.form ?? (isOlder || isLong(field) ? (closestOf(field, "dialog, [role=dialog]") ?? document.body) : null);
    return holder && canBeSent(holder, field.form ? senders : realButtons) ? [{ field, was, holder }] : [];
  });
  return changed.filter(({ holder }) => !hasTakenEffect(changed.filter((other) => other.holder === holder)));
}

function canBeSent(holder: Element, by: string): boolean {
  // Many an editor is a document of its own, and its buttons stand around that.
  const outside = holder === document.body ? frameElement?.ownerDocument : null;
  return Element.prototype.querySelector.call(holder, by) !== null || Boolean(outside?.querySelector(realButtons));
}

function isLong(field: HTMLInputElement): boolean {
  return field.isContentEditable || field.localName === "textarea";
}

/** A search, a filter or a switch has done what it is for, and waits for no button. */
function hasTakenEffect(together: readonly Left[]): boolean {
  const texts = together.filter(({ field }) => !field.matches(`select, ${choices}`));
  const entries = texts.filter(({ field }) => !closestOf(field, "[type=search], [role=searchbox], [role=search], search"));
  if (entries.length === 0 && texts.length > 0) return true;
  const isLoose = together.some(({ holder }) => holder === document.body);
  return isLoose && entries.length < 2 && !entries.some(({ field }) => isLong(field));
}

function stateOf(field: HTMLInputElement): string {
  if (!field.matches(choices)) return textOf(field);
  return field.checked || field.getAttribute("aria-checked") === "true" ? "on" : "off";
}

/** Past what a framework has put in the place of its value. */
function write(field: HTMLInputElement, text: string): void {
  if (field.isContentEditable) field.innerText = text;
  else Reflect.set(Object.getPrototypeOf(field) as object, "value", text, field);
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}
