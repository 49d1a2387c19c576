import { describe } from "../names.ts";
import { isSecret } from "../secrets.ts";
import { step } from "../step.ts";
import { choices, closestOf, realButtons, searches, senders, textOf } from "./parts.ts";
import { forgetTaken } from "./suggestion.ts";

interface Kept {
  state: string;
  at: number;
  /** What the page showed then. A filter changes that with the press. */
  lines: readonly string[];
}

/** What the agent was about to change, with what stood there each time. */
const before = new Map<HTMLInputElement, Kept[]>();
/** Those of `before` that lists which pages draw themselves belong to: what is written into them chooses nothing. */
const openers = new WeakSet<Element>();

/** To be called before something is chosen or written. */
export function keepBefore(field: Element): void {
  for (const known of before.keys()) if (!known.isConnected) before.delete(known);
  const opener = field.matches("[role=option]") ? findOpener(field) : null;
  if (opener) openers.add(opener);
  const at = Date.now();
  const lines = isChoice(field) ? shownLines() : [];
  for (const part of [...groupOf(field as HTMLInputElement), ...(opener ? [opener as HTMLInputElement] : [])]) {
    before.set(part, [...(before.get(part) ?? []), { state: stateOf(part), at, lines }]);
  }
}

/** One choice takes the place of another. */
function groupOf(field: HTMLInputElement): HTMLInputElement[] {
  const { name, type, form } = field;
  if (type === "radio" && name) return [...document.querySelectorAll<HTMLInputElement>(`[type=radio][name="${CSS.escape(name)}"]`)].filter((radio) => radio.form === form);
  const list = field.matches("[role=radio], [role=option]") && closestOf(field, oneOfMany);
  return list ? [...list.querySelectorAll<HTMLInputElement>("[role=radio], [role=option]")] : [field];
}

const oneOfMany = "[role=radiogroup], [role=listbox]:not([aria-multiselectable=true])";

/** What has opened the list of an option, and shows what was chosen. */
function findOpener(option: Element): Element | null {
  const id = closestOf(option, "[role=listbox]")?.id;
  const named = id && document.querySelector(`[aria-controls~="${CSS.escape(id)}"], [aria-owns~="${CSS.escape(id)}"]`);
  return named || document.querySelector("[role=combobox][aria-expanded=true], [aria-haspopup=listbox][aria-expanded=true]");
}

const longestGone = 600;

/** What of a text the agent has taken out of a field: whoever reads only the new one would miss nothing. */
export function textGoneFrom(field: Element): string {
  const old = before.get(field as HTMLInputElement)?.[0]?.state ?? "";
  const now = textOf(field);
  if (isChoice(field) || old.trim() === "" || now.includes(old.trim())) return "";
  return old.split("\n").filter((line) => line.trim() && !now.includes(line.trim())).join(" · ").slice(0, longestGone);
}

function shownLines(): string[] {
  return (document.body?.innerText ?? "").split("\n").map((line) => line.trim()).filter(Boolean);
}

/** To be called when a press has ended, and nobody has held back what it sends. `hasSaved`: it has changed something elsewhere by itself. */
export function forgetSent(hasSaved: boolean): void {
  const lines = shownLines();
  const lastAt = Math.max(...[...before.values()].map(atOf));
  for (const [field, states] of before) {
    const isSent = step.sent && [field, field.form].includes(step.sent as HTMLInputElement);
    const isSaved = hasSaved && !field.form && atOf(states) === lastAt;
    if (isSent || isSaved || (!field.form && hasFiltered(states.at(-1)?.lines ?? [], lines))) before.delete(field);
  }
  if (hasSaved || step.sent) forgetTaken();
  step.sent = undefined;
}

function atOf(states: readonly Kept[]): number {
  return states.at(-1)?.at ?? 0;
}

/** A filter takes rows away, or puts them into another order. */
function hasFiltered(old: readonly string[], shown: readonly string[]): boolean {
  if (old.length === 0) return false;
  const [known, now] = [new Set(old), new Set(shown)];
  const stayed = old.filter((line) => now.has(line));
  return old.length - stayed.length >= fewestRows || stayed.join("\n") !== shown.filter((line) => known.has(line)).join("\n");
}

const fewestRows = 3;

/** To be called when somebody has judged all that stands in the page. */
export function forgetEntries(): void {
  before.clear();
}

/** What the agent has changed in a form since its turn began, and hasn't sent: the owner may do so without reading it again. */
export function readLeftEntries(startedAt: number): string[] {
  return findLeft(startedAt).flatMap(({ field }) => {
    const { label } = describe(field);
    if (isSecret(field) || (stateOf(field) === "off" && (field.type === "radio" || closestOf(field, oneOfMany)))) return [];
    return [`${label}: ${(field as Element as HTMLSelectElement).selectedOptions?.[0]?.text ?? stateOf(field).slice(0, 500)}`];
  });
}

/** Gives back what couldn't be changed back. */
export function putBackEntries(startedAt: number): string[] {
  const all = findLeft(startedAt);
  for (const { field, was } of all) {
    if (openers.has(field)) continue;
    if (!field.matches(choices)) write(field, was);
    else if (was === "on" || (field.type !== "radio" && !closestOf(field, oneOfMany))) field.click();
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

/** Without a form around it, a short text may be a search, unless the page has been open since before the turn. */
function findLeft(startedAt: number): Left[] {
  const isOlder = performance.timeOrigin < startedAt;
  const changed = [...before].flatMap(([field, states]) => {
    const was = states.find(({ at }) => at >= startedAt)?.state;
    if (was === undefined || !field.isConnected || stateOf(field) === was) return [];
    const holder = field.form ?? (isOlder || isLong(field) || isChoice(field) ? (closestOf(field, "dialog, [role=dialog]") ?? document.body) : null);
    // Many a page saves a text by itself as it is left.
    return holder && (isLong(field) || canBeSent(holder, field.form ? senders : realButtons)) ? [{ field, was, holder }] : [];
  });
  return changed.filter(({ holder }) => !hasTakenEffect(changed.filter((other) => other.holder === holder)));
}

function canBeSent(holder: Element, by: string): boolean {
  // Many an editor is a document of its own, and its buttons stand around that.
  const outside = holder === document.body ? frameElement?.ownerDocument : null;
  return Element.prototype.querySelector.call(holder, by) !== null || Boolean(outside?.querySelector(realButtons));
}

function isChoice(field: Element): boolean {
  return field.matches(`select, ${choices}`) || openers.has(field);
}

function isLong(field: HTMLInputElement): boolean {
  return field.isContentEditable || field.localName === "textarea";
}

/** A search has done what it is for, and waits for no button. */
function hasTakenEffect(together: readonly Left[]): boolean {
  if (together.some(({ field }) => !field.form && isChoice(field))) return false;
  const texts = together.filter(({ field }) => !field.matches(`select, ${choices}`));
  const entries = texts.filter(({ field }) => !closestOf(field, searches));
  if (entries.length === 0 && texts.length > 0) return true;
  const isLoose = together.some(({ holder }) => holder === document.body);
  return isLoose && entries.length < 2 && !entries.some(({ field }) => isLong(field));
}

function stateOf(field: HTMLInputElement): string {
  if (!field.matches(choices)) return textOf(field);
  return field.checked || field.matches("[aria-checked=true], [role=option][aria-selected=true]") ? "on" : "off";
}

/** Past what a framework has put in the place of its value. */
function write(field: HTMLInputElement, text: string): void {
  if (field.isContentEditable) field.innerText = text;
  else Reflect.set(Object.getPrototypeOf(field) as object, "value", text, field);
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}
