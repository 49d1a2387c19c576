import { isPassing } from "./changes.ts";
import { headings, headingsOver, lasting, passing, readHeadings, type RecordWords } from "./headings.ts";
import { partsOfOpenLists } from "./open-lists.ts";
import { isSecret } from "./secrets.ts";
import { contains, parentOf } from "./tree.ts";

// Many pages show one record after the other in the same fields and buttons: what stands around an element tells whose
// "Salary" or "Delete" it is.

/** What is longer tells of more than one record. */
const longestPart = 1000;
const unread = "script, style, noscript, template, svg, iframe, audio, video, canvas, object";
const longestCount = 40;
/** What a site shows around all its pages. */
const frame = "header, footer, nav, aside, [role=banner], [role=contentinfo], [role=navigation], [role=complementary]";

type Known = Map<Node, RecordWords[] | null>;

export function wordsAround(elements: readonly { element: Element; isInRow: boolean }[]): RecordWords[][] {
  const known: Known = new Map();
  const all = readHeadings();
  const offered = partsOfOpenLists();
  return elements.map(({ element, isInRow }) => {
    // A row's own words are compared besides.
    let words: RecordWords[] = [];
    for (let around = isInRow ? null : parentOf(element); around && around !== document; around = parentOf(around)) {
      const more = read(known, around);
      if (!more) break;
      words = more;
    }
    const isElse = ({ owner }: RecordWords) => contains(element, owner) || (offered.has(owner) && !offered.has(element));
    return [...headingsOver(element, all), ...words.filter((some) => !isElse(some)).map((some) => withoutBalance(some, element))];
  });
}

/** Beside the part that an element stands in, a mere number tells how much there is, such as a balance, and not what the element is about. */
function withoutBalance({ text, owner }: RecordWords, element: Element): RecordWords {
  const part = /\d/.test(text) && !owner.closest(headings) ? owner.closest(frame) : null;
  return { text: part && !contains(part, element) ? text.replace(/(?<!\S)\d+(?!\S)/g, "") : text, owner };
}

function read(known: Known, node: Node): RecordWords[] | null {
  const before = known.get(node);
  if (before !== undefined) return before;
  const found = wordsOfPart(node) ?? readInner(known, node);
  known.set(node, found);
  return found;
}

/** Undefined where the parts of an element tell. */
function wordsOfPart(node: Node): RecordWords[] | undefined {
  if (node.nodeType !== Node.ELEMENT_NODE) return undefined;
  const element = node as Element;
  if (matches(element, unread) || matches(element, passing) || getComputedStyle(element).display === "none") return [];
  const own = matches(element, "input, textarea, select") ? wordsOfField(element) : matches(element, "img") ? element.getAttribute("alt") : null;
  return own === null ? wordsOfCount(element) : [{ text: lasting(own), owner: element }].filter(({ text }) => text);
}

/** "€" and "1204" often stand in parts of their own, and so do "40" and "credits". */
function wordsOfCount(element: Element): RecordWords[] | undefined {
  const { textContent, childElementCount } = element;
  if (childElementCount === 0 || textContent.length > longestCount || !/\d/.test(textContent) || element.querySelector(`${passing}, input, select, textarea`)) return undefined;
  const text = lasting(Array.from(element.childNodes, (part) => part.textContent?.trim()).join(" "));
  return /\d/.test(text) ? undefined : [{ text, owner: element }].filter(() => text !== "");
}

function matches(element: Element, selector: string): boolean {
  return Element.prototype.matches.call(element, selector);
}

function wordsOfField(field: Element): string {
  const { value = "", type } = field as HTMLInputElement;
  if (isSecret(field) || /^(?:hidden|checkbox|radio|range|file|submit|button|reset|image)$/.test(type)) return "";
  return field.localName === "select" ? [...(field as HTMLSelectElement).selectedOptions].map(({ text }) => text).join() : value;
}

/** Null for a part that is too long. */
function readInner(known: Known, node: Node): RecordWords[] | null {
  const words: RecordWords[] = [];
  let length = 0;
  const inner = (node as Element).shadowRoot ?? node;
  for (const child of Reflect.get(Node.prototype, "childNodes", inner) as NodeList) {
    const isText = child.nodeType === Node.TEXT_NODE;
    const text = isText ? lasting((child as Text).data) : "";
    const more = isText ? (text ? [{ text, owner: node as Element }] : []) : child.nodeType === Node.ELEMENT_NODE ? read(known, child) : [];
    if (!more) return null;
    words.push(...more);
    length += more.reduce((sum, one) => sum + one.text.length, 0);
    if (length > longestPart) return null;
  }
  return words;
}

/**
 * Whether an element belongs to another record now. Messages come and go. Another record puts other words in the place of those
 * that were there.
 */
export function areOthers(element: Element, wordsBefore: readonly RecordWords[], wordsNow: readonly RecordWords[]): boolean {
  const [before, now] = [wordsBefore, wordsNow].map((words) => {
    return words.filter(({ owner }) => !isPassing(owner, element)).map(({ text }) => text);
  }) as [string[], string[]];
  if (before.join("\n") === now.join("\n")) return false;
  const common = countCommon(before, now);
  const at = (row: number, column: number) => common[row]?.[column] ?? 0;
  let [row, column, gone, come] = [0, 0, 0, 0];
  while (row < before.length || column < now.length) {
    if (row < before.length && column < now.length && before[row] === now[column]) {
      [row, column, gone, come] = [row + 1, column + 1, 0, 0];
    } else if (column >= now.length || (row < before.length && at(row + 1, column) >= at(row, column + 1))) {
      [row, gone] = [row + 1, gone + 1];
    } else [column, come] = [column + 1, come + 1];
    if (gone > 0 && come > 0) return true;
  }
  return false;
}

/** How many words both have in common from each place on. */
function countCommon(before: readonly string[], now: readonly string[]): number[][] {
  const common = Array.from({ length: before.length + 1 }, () => Array.from({ length: now.length + 1 }, () => 0));
  const at = (row: number, column: number) => common[row]?.[column] ?? 0;
  for (let row = before.length - 1; row >= 0; row--) {
    for (let column = now.length - 1; column >= 0; column--) {
      const isSame = before[row] === now[column];
      (common[row] as number[])[column] = isSame ? at(row + 1, column + 1) + 1 : Math.max(at(row + 1, column), at(row, column + 1));
    }
  }
  return common;
}
