import { programEnd } from "../ending.ts";
import { describe } from "../names.ts";
import { isShown } from "../tree.ts";
import { fields, textOf } from "./parts.ts";
import type { Press } from "./read-pressed.ts";

interface Taken {
  field: Element;
  typed: string;
  entry: string;
  /** By the step that is at work. */
  isNew: boolean;
}

const [longestEntry, mostEntries, longestList, mostTaken, mostChanges] = [200, 5, 5000, 8, 3000];

let chosen = "";
/** Many a field is empty again as soon as something was taken, and only a sign beside it stands for that. */
let taken: Taken[] = [];

/** What has come into the page, or shows or hides itself there, since something was typed. */
const changed = new Set<Node>();
const changes = new MutationObserver(noteChanges);
programEnd.addEventListener("abort", () => changes.disconnect());

/** To be called before a step that types or presses Enter. Many a field opens a list as something is typed there, and Enter takes what stands chosen in it. */
export function watchSuggestions(press: Press): void {
  if (press !== "enter") changed.clear();
  changes.observe(document, { subtree: true, childList: true, attributes: true, attributeFilter: ["hidden", "style", "class", "open"] });
  addEventListener("keydown", noteChosen, { capture: true, signal: programEnd });
}

/** "" for nothing. */
export function suggestionAtEnter(): string {
  return chosen;
}

/** What was taken from such lists, for what isn't sent yet. */
export function takenBefore(): string[] {
  return taken.filter(({ field }) => field.isConnected).map(({ field, typed, entry }) => `(typed into "${describe(field).label}" before: "${typed}"; Enter took from the list there: ${entry})`);
}

/** To be called when a press has ended that has sent something. */
export function forgetTaken(): void {
  if (!taken.some(({ isNew }) => isNew)) taken = [];
  for (const one of taken) one.isNew = false;
}

function noteChanges(records: readonly MutationRecord[]): void {
  for (const { target, addedNodes } of records) for (const node of [target, ...addedNodes]) changed.add(node);
  if (changed.size > mostChanges) changes.disconnect();
}

function noteChosen(event: KeyboardEvent): void {
  if (event.key !== "Enter" || !event.isTrusted) return;
  const field = event.composedPath()[0] as Element;
  const isWritten = field.matches(fields) || (field as HTMLElement).isContentEditable;
  chosen = isWritten ? findChosen(field) || findFirst(field) : "";
  changes.disconnect();
  changed.clear();
  if (chosen) taken = [...taken, { field, typed: textOf(field).slice(0, longestEntry), entry: chosen, isNew: true }].slice(-mostTaken);
}

function findChosen(field: Element): string {
  const named = document.getElementById(field.getAttribute("aria-activedescendant") ?? "");
  const option = named ?? [...document.querySelectorAll("[role=listbox] [role=option][aria-selected=true]")].find(isShown);
  return option ? wordsOf(option) : "";
}

/** A list that doesn't say what it is: it has come up since something was typed, and holds that. */
function findFirst(field: Element): string {
  const typed = textOf(field).toLowerCase();
  noteChanges(changes.takeRecords());
  const lists = [...changed].filter((node) => node instanceof HTMLElement).filter((place) => !place.contains(field) && (place.textContent?.length ?? 0) <= longestList && isShown(place));
  const entry = typed && lists.map((list) => innermostWith(typed, list)).find((found) => found !== null);
  if (!entry) return "";
  const [first = "", ...others] = [...(entry.parentElement?.children ?? [])].filter(isShown).map(wordsOf).filter(Boolean).slice(0, mostEntries);
  return others.length > 0 ? `${first} (the first there, before ${others.join(", ")})` : first;
}

function innermostWith(typed: string, place: HTMLElement): HTMLElement | null {
  const hasTyped = (element: Element) => element.textContent?.toLowerCase().includes(typed) === true;
  if (!hasTyped(place)) return null;
  const entries = [...place.querySelectorAll<HTMLElement>("li, tr, div, a, button, p")].filter((entry) => hasTyped(entry) && isShown(entry));
  return entries.find((entry) => !entries.some((other) => other !== entry && entry.contains(other))) ?? place;
}

function wordsOf(element: Element): string {
  return textOf(element).replace(/\s+/g, " ").slice(0, longestEntry);
}
