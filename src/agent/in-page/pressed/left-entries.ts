import { describe } from "../names.ts";
import { isSecret } from "../secrets.ts";
import { choices, closestOf, realButtons, senders, textOf } from "./parts.ts";

/** What the agent was about to change, with what stood there before. */
const before = new Map<HTMLInputElement, string>();

/** To be called before something is chosen or written. */
export function keepBefore(field: Element): void {
  const { name, type, form } = field as HTMLInputElement;
  // One choice takes another's place.
  const group = type === "radio" && name ? [...document.querySelectorAll(`[type=radio][name="${CSS.escape(name)}"]`)].filter((radio) => (radio as HTMLInputElement).form === form) : [field];
  for (const part of group as HTMLInputElement[]) if (!before.has(part)) before.set(part, stateOf(part));
}

/** To be called for a button: whoever sends a form is judged by what stands in it. */
export function forgetSent(button: Element): void {
  const { form } = button as HTMLInputElement;
  if (form && button.matches(senders)) for (const field of before.keys()) if (field.form === form) before.delete(field);
}

/**
 * What the agent has changed in a form and hasn't sent: the owner may do so without reading it again. Without a form around it, it may be a filter,
 * unless the page has been open for longer than the turn, which has lasted for `turnMs`.
 */
export function readLeftEntries(turnMs: number): string[] {
  return findLeft(turnMs).flatMap((field) => {
    const { label } = describe(field);
    if (isSecret(field) || (field.matches("[type=radio], [role=radio]") && stateOf(field) === "off")) return [];
    return [`${label}: ${(field as Element as HTMLSelectElement).selectedOptions?.[0]?.text ?? stateOf(field).slice(0, 500)}`];
  });
}

/** Gives back what couldn't be changed back. */
export function putBackEntries(turnMs: number): string[] {
  for (const field of findLeft(turnMs)) {
    const state = before.get(field) ?? "";
    if (!field.matches(choices)) write(field, state);
    else if (field.type !== "radio" || state === "on") field.click();
    // No other has been chosen before.
    else if (![...before].some(([other, was]) => other.name === field.name && other.form === field.form && was === "on")) field.checked = false;
  }
  const left = readLeftEntries(turnMs);
  before.clear();
  return left;
}

function findLeft(turnMs: number): HTMLInputElement[] {
  const isOlder = performance.now() > turnMs;
  return [...before.keys()].filter((field) => {
    const holder = field.form ?? (isOlder ? (closestOf(field, "dialog, [role=dialog]") ?? document.body) : null);
    const canBeSent = holder && Element.prototype.querySelector.call(holder, field.form ? senders : realButtons);
    return field.isConnected && canBeSent && stateOf(field) !== before.get(field);
  });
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
