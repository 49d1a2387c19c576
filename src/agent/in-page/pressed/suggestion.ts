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
  /** It stood open as the field was left, and nobody has chosen anything in it. */
  leftList?: Element | undefined;
}

interface OpenList {
  entry: string;
  list?: Element | null;
}

const [longestEntry, mostEntries, longestList, mostTaken, mostChanges] = [200, 5, 5000, 8, 3000];

let chosen = "";
/** Many a field is empty again as soon as something was taken, and only a sign beside it stands for that. */
let taken: Taken[] = [];
/** Of the field that the step at work is about to leave. */
let leaving: { field: Element; open: OpenList } | null = null;

/** What has come into the page, or shows or hides itself there, since something was typed. */
const changed = new Set<Node>();
const changes = new MutationObserver(noteChanges);
programEnd.addEventListener("abort", () => changes.disconnect());

/** To be called before a step that types or presses Enter. Many a field opens a list as something is typed there, and Enter takes what stands chosen in it. */
export function watchSuggestions(press: Press): void {
  const field = document.activeElement;
  const open = field?.matches(fields) ? findOpenList(field) : null;
  leaving = field && open && { field, open };
  if (press !== "enter") changed.clear();
  changes.observe(document, { subtree: true, childList: true, attributes: true, attributeFilter: ["hidden", "style", "class", "open"] });
  addEventListener("keydown", noteChosen, { capture: true, signal: programEnd });
  addEventListener("focusout", noteLeft, { capture: true, signal: programEnd });
}

/** "" for nothing. */
export function suggestionAtEnter(): string {
  return chosen;
}

/** What was taken from such lists, for what isn't sent yet. */
export function takenBefore(): string[] {
  return taken.filter(isStillTaken).map(({ field, typed, entry, leftList }) => {
    const how = leftList ? "as the field was left, this list stood open, and its first entry may have been taken:" : "Enter took from the list there:";
    return `(typed into "${describe(field).label}" before: "${typed}"; ${how} ${entry})`;
  });
}

/** What was clicked in a list stands in the field, and a list that stays shows what was found. */
function isStillTaken({ field, typed, leftList }: Taken): boolean {
  return field.isConnected && (!leftList || (textOf(field) === typed && !isShown(leftList)));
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
  chosen = (isWritten && findOpenList(field)?.entry) || "";
  changes.disconnect();
  changed.clear();
  if (chosen) noteTaken(field, chosen);
}

/** Many a field takes the first entry of its list as the cursor goes elsewhere, and goes on to show what was typed. */
function noteLeft({ target }: FocusEvent): void {
  const field = target as Element;
  const open = field.matches(fields) ? (findOpenList(field) ?? (leaving?.field === field ? leaving.open : null)) : null;
  if (open?.list && open.entry !== textOf(field)) noteTaken(field, open.entry, open.list);
}

function noteTaken(field: Element, entry: string, leftList?: Element): void {
  taken = [...taken, { field, typed: textOf(field).slice(0, longestEntry), entry, isNew: true, leftList }].slice(-mostTaken);
}

function findOpenList(field: Element): OpenList | null {
  const named = document.getElementById(field.getAttribute("aria-activedescendant") ?? "");
  const option = named ?? [...document.querySelectorAll("[role=listbox] [role=option][aria-selected=true]")].find(isShown);
  return option ? { entry: wordsOf(option), list: option.parentElement } : findFirst(field);
}

/** A list that doesn't say what it is: it has come up since something was typed, and holds that. */
function findFirst(field: Element): OpenList | null {
  const typed = textOf(field).toLowerCase();
  noteChanges(changes.takeRecords());
  const lists = [...changed].filter((node) => node instanceof HTMLElement).filter((place) => !place.contains(field) && (place.textContent?.length ?? 0) <= longestList && isShown(place));
  const entry = typed && lists.map((list) => innermostWith(typed, list)).find((found) => found !== null);
  if (!entry) return null;
  const [first = "", ...others] = [...(entry.parentElement?.children ?? [])].filter(isShown).map(wordsOf).filter(Boolean).slice(0, mostEntries);
  return others.length > 0 ? { entry: `${first} (the first there, before ${others.join(", ")})`, list: entry.parentElement } : { entry: first };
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
