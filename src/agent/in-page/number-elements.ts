import { boxOf, coverOf, isLeftOfPage } from "./boxes.ts";
import { rowOf } from "./column-names.ts";
import { drawnTick } from "./drawn-ticks.ts";
import { found } from "./found.ts";
import { groupBy } from "./group-by.ts";
import { isWritten, kindOf } from "./kinds.ts";
import { describe, type ElementDescription } from "./names.ts";
import { headingsOf, partOf, rowOfButton, wordsOfRow } from "./namesakes.ts";
import { giveNumbers, type Identity } from "./numbers.ts";
import { lastingWordsAround, withPanes } from "./panes.ts";
import { wordsAround } from "./records.ts";
import { routeOf, statesOf, type Route } from "./states.ts";
import { isInSitesFrame } from "./sites-frame.ts";
import { tidy } from "./texts.ts";

/** An element that can be used, as the page has it. */
export interface PageElement extends ElementDescription {
  id: string;
  /** #12 button "Save" */
  line: string;
  /** What the line tells it by from others of its name. */
  place: string;
  /** In its own document's pixels. */
  box: { x: number; y: number; width: number; height: number };
  /** Something lies over it, so that nobody sees it. */
  isCovered: boolean;
  route?: Route;
  /** A link of the site's own frame. */
  isInFrame?: boolean;
}

export interface NumberedElements {
  elements: PageElement[];
  lastNumber: number;
  /** How many there are besides, further away from the view. */
  omitted: number;
  /** How what lies over most of the part in view begins; "" when nothing does. */
  cover: string;
}

const dialogs = "dialog[open], [role=dialog], [role=alertdialog], [aria-modal=true]";

interface Placed {
  element: Element;
  box: DOMRect;
  /** From the part in view. */
  distance: number;
}

interface Named extends Placed, Identity {
  described: ElementDescription;
  /** With its kind: button "Save". */
  name: string;
  hasNamesakes: boolean;
}

/**
 * Numbers what can be used in the page, on from `lastNumber` and from whatever an earlier run of the studio has given. The part in
 * view lies between `top` and `bottom`; null for the window's own height.
 */
export function numberElements(run: string, lastNumber: number, mostElements: number, top: number, bottom: number | null): NumberedElements {
  const all = withoutTwins(placeUsable(top, bottom ?? innerHeight));
  const nearest = new Set(all.length > mostElements ? all.toSorted((one, other) => one.distance - other.distance).slice(0, mostElements) : all);
  const named = nameAll(all.filter((placed) => nearest.has(placed)));
  const { ids, lastNumber: last } = giveNumbers(run, lastNumber, named);
  const covers = named.map(({ element, box, distance }) => {
    const isInView = distance === 0 && box.bottom > 0 && box.top < innerHeight;
    return isInView ? coverOf(element) : undefined;
  });
  const firstIn = new Map<Element, string>();
  const elements = named.map((entry, index): PageElement => {
    const id = ids[index] as string;
    const first = entry.row ? firstIn.get(entry.row.around) : undefined;
    if (entry.row && !first) firstIn.set(entry.row.around, id);
    return tellElement(entry, id, first, Boolean(covers[index]));
  });
  return { elements, lastNumber: last, omitted: all.length - elements.length, cover: nameCover(covers.filter((cover) => cover !== undefined)) };
}

function placeUsable(top: number, end: number): Placed[] {
  return found.usable.flatMap((element) => {
    const box = boxOf(element);
    if (box.width < 2 || box.height < 2) return [];
    if (element.localName === "label") {
      // A label stands for its field only where that can't be seen itself.
      const field = (element as HTMLLabelElement).control?.getBoundingClientRect();
      if (field && field.width >= 2 && field.height >= 2) return [];
    }
    return [{ element, box, distance: Math.max(top - box.bottom, box.top - end, 0) }];
  });
}

/** A picture and the words below it often lead to the same page. */
function withoutTwins(all: readonly Placed[]): Placed[] {
  return all.filter(({ element }, index) => {
    const before = all[index - 1]?.element;
    const isOnePage = element.localName === "a" && before?.localName === "a" && before.getAttribute("href") === element.getAttribute("href");
    return !isOnePage || describe(before).label !== describe(element).label;
  });
}

function nameAll(shown: readonly Placed[]): Named[] {
  const all = shown.map((placed) => {
    const described = describe(placed.element);
    const kind = drawnTick(placed.element) === undefined ? kindOf(placed.element) : "checkbox";
    return { ...placed, described, name: `${kind} "${described.label}"` };
  });
  const namesakes = groupBy(all, ({ name }) => name);
  const places = new Map([...namesakes.values()].flatMap((alike) => alike.map((entry, index) => [entry, index] as const)));
  const rows = all.map((entry) => {
    const alike = namesakes.get(entry.name) ?? [];
    const index = places.get(entry) ?? 0;
    const beside = [alike[index - 1]?.element, alike[index + 1]?.element].filter((other) => other !== undefined);
    const row = findRow(entry.element, entry.described.label, beside);
    return { ...entry, row, hasNamesakes: beside.length > 0, identity: JSON.stringify([entry.described, row?.words ?? ""]) };
  });
  // A link leads to the same page, whichever record is shown beside it.
  const isLink = ({ described: { href } }: (typeof rows)[number]) => /^(?!#|javascript:)./i.test(href);
  const words = wordsAround(rows.filter((row) => !isLink(row)).map(({ element, row }) => ({ element, isInRow: row !== null })));
  return rows.map((row) => ({ ...row, words: isLink(row) ? [] : (words.shift() ?? []) }));
}

/** The part with words that tells an element from others of its name, which are `beside` it; null for none. */
function findRow(element: Element, label: string, beside: readonly Element[]): Identity["row"] {
  const own = beside.length > 0 ? partOf(element, beside, label === "") : element;
  const words = own === element ? "" : lastingWordsAround(own, element);
  if (words) return { around: own, words };
  // What is written into a row changes its words.
  const isOnlyOne = beside.length === 0 && label !== "";
  const isTold = isWritten(element) || headingsOf(element, label);
  const row = isOnlyOne ? rowOfButton(element) : isTold ? null : rowOf(element);
  const rowWords = row && lastingWordsAround(row, element);
  return rowWords ? { around: row, words: rowWords } : null;
}

/** `first` is the number of the one before it in its row. */
function tellElement({ element, box, described, name, row, hasNamesakes }: Named, id: string, first: string | undefined, isCovered: boolean): PageElement {
  const rest = row ? tidy(withPanes(row.around, element).map(wordsOfRow).join(" ")).replace(described.label, "").replace(/ +/g, " ").trim() : "";
  const place = (rest || (!first && hasNamesakes ? headingsOf(element, described.label) : "")).slice(0, 60);
  const wrapper = found.wrappers.get(element);
  const states = new Set([...statesOf(element), ...(wrapper ? statesOf(wrapper) : [])]);
  const isAway = !first && isLeftOfPage(element);
  const marks = [first ? `beside #${first}` : place && `at "${place}"`, ...states, isCovered && "(covered)", isAway && "(on hover)"];
  return {
    ...described, id, place, isCovered,
    line: [`#${id} ${name}`, ...marks.filter(Boolean)].join(" "),
    box: { x: box.x, y: box.y, width: box.width, height: box.height },
    route: routeOf(element, described.label),
    ...(described.href && element.localName === "a" && isInSitesFrame(element) && { isInFrame: true }),
  };
}

/** Of all that is in view, null for what nothing lies over. */
function nameCover(covers: readonly (Element | null)[]): string {
  const over = covers.filter((cover) => cover !== null);
  if (over.length <= covers.length / 2) return "";
  const [first] = over;
  const lies = first?.closest(dialogs) ?? first;
  // Many a dialog has a shade of its own beside it, which says nothing.
  return wordsOfCover(lies) || wordsOfCover([...document.querySelectorAll(dialogs)].findLast((dialog) => dialog.checkVisibility({ visibilityProperty: true })));
}

function wordsOfCover(cover: Element | undefined): string {
  return tidy(cover?.getAttribute("aria-label") || (cover as HTMLElement | undefined)?.innerText);
}
