import { stepMark } from "#common/text/step-mark.ts";
import { wasPassing } from "../changes.ts";
import { allWords, describe, wordsOfLabels } from "../names.ts";
import { whileReading } from "../reading.ts";
import { isHidden } from "../sight.ts";
import { flatChildrenOf, flatParentOf } from "../tree.ts";
import { describeWordless } from "../wordless.ts";
import { inDrawnOrder, numberInList } from "./drawn-order.ts";
import { isDrawnOtherwise } from "./drawn-otherwise.ts";
import { isOn } from "./entries.ts";
import { hiddenTextIn } from "./hidden-texts.ts";
import { choices, fields, realButtons } from "./parts.ts";
import { styledTexts } from "./styled-texts.ts";
import { countUnlisted } from "./unlisted-entries.ts";

type Way = "up" | "down";

/** In characters. What a part belongs to mostly stands over it. */
const room = { up: 350, down: 120 };
/** A short page is told whole: what its colours mean, or what comes of a press, may stand far from the button. */
const shortPage = { longest: 3000, longestSource: 60_000, room: { up: 3000, down: 3000 } };
/** A calendar has a button for each day, and its month stands over all of them. */
const roomForButtons = 150;
const [roomForHidden, costOfHidden] = [600, 5];
/** Of a page that is longer than that, nobody could read more. */
const wholePage = { longest: 60_000, roomForButtons: 400, mostVisited: 12_000 };
/** What names a choice shortly is told with it; a longer one may hold conditions. */
const longestName = 80;
const longestFolded = 160;
const longestNote = 120;
const notesOfPages = ["title", "aria-description", "alt"];
const withNote = notesOfPages.map((name) => `[${name}]`).join();
const mostVisited = 1500;

const unread = `script, style, noscript, template, iframe, [contenteditable]:not([contenteditable=false]), ${fields}, ${choices}`;
const mayBeWordless = "img, canvas, embed, object, iframe";
/** A gallery has hundreds. */
const mostWordless = 8;
const readOnlyTexts = "textarea:read-only";
const folded = "details:not([open])";
const special = `${folded}, ${realButtons}, s, del, strike`;
const menus = "nav, footer, aside, header, [role=navigation], [role=contentinfo], [role=complementary], [role=banner]";

/** What the page says next to a part, with the place where that stands: of two neighbours, only the order tells which is its own. */
export function textsNear(part: Element): string {
  const longest = isShortPage() ? shortPage.room : room;
  if (part.matches("body, html")) return new Reading("down", longest.down).inner(part);
  return withPlace(new Reading("up", longest.up).from(part), new Reading("down", longest.down).from(part));
}

/** All that a longer page says, with the place of a part in it: what a button does, costs or belongs to may stand far from it. "" for a short one. */
export function wholeTextAround(part: Element): string {
  if (part.matches("body, html") || isShortPage()) return "";
  return wholeTextWith(part);
}

/** The same of any page. */
export function wholeTextWith(part: Element): string {
  const read = (way: Way) => new Reading(way, wholePage.longest, wholePage).from(part);
  return withPlace(read("up"), read("down"));
}

/** The same after a part was pressed, without the lines that were changing by themselves before: clocks, news and advertisements. */
export function steadyText(part: Element | null): string {
  const limits = { ...wholePage, isLeftOut: (element: Element) => wasPassing(element, part ?? document.body) };
  const read = (way: Way) => new Reading(way, wholePage.longest, limits);
  return whileReading(() => (part ? withPlace(read("up").from(part), read("down").from(part)) : read("down").inner(document.body)));
}

/** What a page says as a whole, for a step that presses nothing there: to scroll to its end, or to leave it, may mean something by its own rules. */
export function readWholeText(): string {
  return whileReading(() => (document.body ? new Reading("down", wholePage.longest, wholePage).inner(document.body) : ""));
}

function withPlace(up: string, down: string): string {
  return up || down ? [up, stepMark, down].filter(Boolean).join("\n") : "";
}

interface Limits {
  roomForButtons: number;
  mostVisited: number;
  /** Its whole line isn't read. */
  isLeftOut?: (element: Element) => boolean;
}

/** No page writes it. */
const leftOut = "\0";

/** Reads one way, as long as there is room. */
class Reading {
  readonly #way: Way;
  readonly #pieces: string[] = [];
  #left: number;
  #leftForButtons: number;
  #leftForHidden = roomForHidden;
  #leftForWordless = mostWordless;
  #leftToVisit: number;
  readonly #isLeftOut: Limits["isLeftOut"];

  constructor(way: Way, longest: number, limits: Limits = { roomForButtons, mostVisited }) {
    this.#way = way;
    this.#left = longest;
    this.#leftForButtons = limits.roomForButtons;
    this.#leftToVisit = limits.mostVisited;
    this.#isLeftOut = limits.isLeftOut;
  }

  from(part: Element): string {
    for (let node: Node = part, parent = flatParentOf(node); parent && this.#hasRoom; node = parent, parent = flatParentOf(node)) {
      const all = shownChildrenOf(parent);
      const at = all.indexOf(node);
      this.#readAll(this.#way === "down" ? all.slice(at + 1) : all.slice(0, Math.max(0, at)));
      if (parent instanceof Element && isBlock(getComputedStyle(parent))) this.#pieces.push("\n");
    }
    return this.#text;
  }

  inner(place: Element): string {
    this.#readAll(shownChildrenOf(place));
    return this.#text;
  }

  get #hasRoom(): boolean {
    return this.#left > 0 && this.#leftToVisit > 0;
  }

  get #text(): string {
    const pieces = this.#way === "down" ? this.#pieces : this.#pieces.toReversed();
    const lines = pieces.join("").replace(/[^\S\n]+/g, " ").split("\n").map((line) => line.replace(/^[\s·|•]+|[\s·|•]+$/g, ""));
    return lines.filter((line, at) => /[\p{L}\p{N}]/u.test(line) && !line.includes(leftOut) && line !== lines[at - 1]).join("\n");
  }

  #readAll(nodes: readonly Node[]): void {
    for (const node of this.#way === "down" ? nodes : nodes.toReversed()) {
      if (!this.#hasRoom) return;
      this.#leftToVisit -= 1;
      if (node.nodeType === Node.TEXT_NODE) this.#add((node as Text).data.replace(/\s+/g, " "));
      else if (node.nodeType === Node.ELEMENT_NODE) this.#read(node as Element);
    }
  }

  #read(element: Element): void {
    const style = getComputedStyle(element);
    if (style.display === "none") return this.#addHidden(element);
    if (this.#isLeftOut?.(element)) return void this.#pieces.push(isBlock(style) ? `\n${leftOut}\n` : leftOut);
    const wordless = this.#leftForWordless > 0 && element.matches(mayBeWordless) && style.visibility === "visible" ? describeWordless(element) : "";
    if (wordless) {
      this.#leftForWordless -= 1;
      this.#add(`\n${wordless}\n`);
    }
    if (element.matches(unread)) {
      if (element.matches(readOnlyTexts)) this.#add(`\n${(element as HTMLTextAreaElement).value}\n`);
      // In many a table, only their rows tell what they stand for.
      if (element.matches(choices) && isOn(element) && !describe(element).label) this.#add("(ticked) ");
      return;
    }
    if (style.visibility !== "visible" || isHidden(element, style)) {
      if (comesOnceReached(element, style)) this.#add(`\n(shows once one scrolls there: ${allWords(element).replace(/\s+/g, " ").trim()})\n`);
      return;
    }
    const control = element.localName === "label" ? (element as HTMLLabelElement).control : null;
    // Of two questions with a "Yes" each, only the place tells which has which answer.
    if (control?.matches("[type=radio]:checked")) this.#add(`(chosen: ${describe(element).label})\n`);
    // A site's menus say nothing of what is done here.
    if ((control && isToldWith(control, element)) || (element.localName === "a" && element.closest(menus))) return;
    const end = isBlock(style) ? "\n" : /^(?:inline-|table-cell)/.test(style.display) ? " " : "";
    this.#pieces.push(end);
    if (!element.matches(special)) this.#readWithNotes(element, style);
    else if (element.matches(folded)) this.#addFolded(element);
    else if (element.matches(realButtons)) this.#addButton(element);
    else this.#add(`(struck out: ${(element as HTMLElement).innerText})`);
    this.#pieces.push(end);
  }

  /** "Team", which means "All 4120 customers" as long as the mouse stands there. */
  #readWithNotes(element: Element, style: CSSStyleDeclaration): void {
    const { before = "", after = "" } = styledTexts().get(element) ?? {};
    const unlisted = countUnlisted(element, style);
    const aboutList = unlisted > 0 ? `(this list has about ${unlisted} entries, and holds only those in sight: others may be chosen as well)\n` : "";
    const ends = [aboutList + (isDrawnOtherwise(element) ? "(in another colour than the others) " : "") + numberInList(element, style) + (signs[element.localName] ?? "") + before, after + noteOf(element)];
    const [first = "", last = ""] = this.#way === "down" ? ends : ends.toReversed();
    if (first) this.#add(first);
    this.#readAll(inDrawnOrder(flatChildrenOf(element), style));
    if (last) this.#add(last);
  }

  #addHidden(element: Element): void {
    const text = this.#leftForHidden > 0 ? hiddenTextIn(element) : "";
    // A filtered list may hide thousands of rows.
    this.#leftForHidden -= Math.max(text.length, costOfHidden);
    if (text) this.#add(`\n(not shown at the moment: ${text})\n`);
  }

  #addButton(button: Element): void {
    const { label } = describe(button);
    if (!label || this.#leftForButtons < 0) return;
    this.#leftForButtons -= label.length + 3;
    this.#add(` [${label}${isOn(button) ? ", which is on" : ""}${noteOf(button, label)}] `);
  }

  #addFolded(details: Element): void {
    const summary = details.querySelector(":scope > summary");
    const inner = [...details.childNodes].filter((node) => node !== summary).map(allWords).join(" ").replace(/\s+/g, " ").trim();
    this.#add(`[${summary ? describe(summary).label : ""}] (folded in: ${inner.slice(0, longestFolded)})`);
  }

  #add(text: string): void {
    const cut = this.#way === "down" ? text.slice(0, this.#left) : text.slice(-this.#left);
    this.#pieces.push(text.length > cut.length ? (this.#way === "down" ? `${cut}…` : `…${cut}`) : cut);
    if (/\S/.test(text)) this.#left -= text.length;
  }
}

function isShortPage(): boolean {
  const { body } = document;
  const inFields = [...document.querySelectorAll<HTMLTextAreaElement>(readOnlyTexts)].reduce((sum, { value }) => sum + value.length, 0);
  return (body.textContent?.length ?? 0) < shortPage.longestSource && body.innerText.length + inFields <= shortPage.longest;
}

function shownChildrenOf(node: Node): readonly Node[] {
  return node instanceof Element ? inDrawnOrder(flatChildrenOf(node), getComputedStyle(node)) : flatChildrenOf(node);
}

/** Many a page lets its parts appear only as they come into view. What lies loose, such as a menu, waits for something else. */
function comesOnceReached(element: Element, { position }: CSSStyleDeclaration): boolean {
  const { top, bottom, height } = element.getBoundingClientRect();
  return height > 1 && (top >= innerHeight || bottom <= 0) && /^(?:static|relative)$/.test(position);
}

/** "10³" is no "103". */
const signs: Partial<Record<string, string>> = { sup: "^", sub: "_" };

/** What shows only as the mouse comes, or to those who can't see it. */
function noteOf(element: Element, shown?: string): string {
  const { tip = "" } = styledTexts().get(element) ?? {};
  if (!tip && !element.matches(withNote)) return "";
  const words = shown ?? element.textContent ?? "";
  const notes = [tip, ...notesOfPages.map((name) => element.getAttribute(name)?.trim() ?? "")].filter((note) => note && !words.includes(note));
  return notes.length > 0 ? ` (${[...new Set(notes)].join("; ").slice(0, longestNote)})` : "";
}

/** Whether the name of a field has all that its label says: neither more words, nor what shows only as the mouse comes. */
function isToldWith(control: HTMLElement, label: Element): boolean {
  if (!control.matches(`${fields}, ${choices}`)) return false;
  const words = (wordsOfLabels(control).at(-1) ?? "").replace(/\s+/g, " ").trim();
  const { label: name } = describe(control);
  const hasMore = (part: Element) => noteOf(part, name) !== "" || Boolean(styledTexts().get(part)?.before || styledTexts().get(part)?.after);
  return words.length <= longestName && name.includes(words) && ![label, ...label.querySelectorAll(`:not(${fields}, ${choices}, option, optgroup)`)].some(hasMore);
}

function isBlock({ display }: CSSStyleDeclaration): boolean {
  return !/^(?:inline|contents|table-cell)/.test(display);
}
