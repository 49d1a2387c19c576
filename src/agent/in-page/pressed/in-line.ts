import { boxOf } from "../boxes.ts";
import { headings } from "../headings.ts";
import { describe } from "../names.ts";
import { fields, realButtons } from "./parts.ts";

interface Words {
  text: string;
  box: DOMRect;
  isHeading: boolean;
}

const unread = `${realButtons}, select, textarea, script, style, noscript, template`;
/** What a site shows around its pages. */
const frame = "nav, footer, aside, body > header, [role=navigation], [role=complementary], [role=contentinfo], [role=banner]";
const mostLines = 3;
const mostOverlap = 2;

/**
 * The words of a place that stand level with a part, or over it: in a calendar, a price table or a list whose names stay in view, nothing else tells
 * which of all names and headings are its own. `alike` are the parts there that can be told from it only by that.
 */
export function wordsInLine(part: Element, place: Element, alike: readonly Element[]): string[] {
  const own = boxOf(part);
  const others = alike.map(boxOf).filter(({ width }) => width > 0);
  const all = wordsIn(place, part);
  const level = all.filter(({ box }) => areLevel(box, own) && !belongsToOther(box, own, others));
  const isGrid = others.some((other) => !areInColumn(other, own));
  const over = level.length === 0 || isGrid ? findOver(all, own, others) : [];
  const { label } = describe(part);
  const under = over.length > 0 && !isGrid ? findNearerUnder(all.filter(({ text }) => !label.includes(text)), own, over, others) : undefined;
  return [...[...over, ...level].map(({ text }) => text), ...(under ? [`or what stands under it: ${under.text}`] : [])];
}

/** Some buttons stand over what they belong to. */
function findNearerUnder(all: readonly Words[], own: DOMRect, over: readonly Words[], others: readonly DOMRect[]): Words | undefined {
  const room = Math.min(...over.map(({ box }) => own.top - box.bottom));
  const under = all.find(({ box, isHeading }) => !isHeading && isAbove(own, box) && box.top - own.bottom < room);
  return under && !others.some((other) => areLevel(other, under.box)) ? under : undefined;
}

function wordsIn(place: Element, part: Element): Words[] {
  const found = new Map<Node, Words>();
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const holder = text.parentElement;
    if (!holder || !/[\p{L}\p{N}]/u.test(text.data) || holder.closest(unread) || part.contains(holder) || isOfSite(holder, part) || namesField(holder)) continue;
    const block = blockOf(holder);
    const isShared = block.contains(part) || block.querySelector(`${realButtons}, ${fields}`) !== null;
    const owner = isShared ? text : block;
    if (found.has(owner)) continue;
    const box = isShared ? boxOfText(text) : boxOf(block);
    // The words of a drawing have no "innerText".
    const { innerText = block.textContent ?? "" } = block as Partial<HTMLElement>;
    const words = (isShared ? text.data : innerText).replace(/\s+/g, " ").trim();
    if (box.width > 1 && box.height > 1 && words) found.set(owner, { text: words, box, isHeading: holder.closest(headings) !== null });
  }
  return [...found.values()];
}

function isOfSite(holder: Element, part: Element): boolean {
  const around = holder.closest(frame);
  return around !== null && !around.contains(part);
}

function namesField(holder: Element): boolean {
  return holder.closest("label")?.control?.matches(fields) ?? false;
}

function blockOf(element: Element): Element {
  let block = element;
  while (block.parentElement && /^(?:inline|contents)$/.test(getComputedStyle(block).display)) block = block.parentElement;
  return block;
}

function boxOfText(text: Text): DOMRect {
  const range = document.createRange();
  range.selectNodeContents(text);
  return range.getBoundingClientRect();
}

function areLevel(one: DOMRect, other: DOMRect): boolean {
  return holdsMiddle(one.top, one.bottom, other.top, other.bottom);
}

function areInColumn(one: DOMRect, other: DOMRect): boolean {
  return holdsMiddle(one.left, one.right, other.left, other.right);
}

/** Either of the other one: parts that stand side by side may overlap a little. */
function holdsMiddle(start: number, end: number, otherStart: number, otherEnd: number): boolean {
  const [middle, otherMiddle] = [(start + end) / 2, (otherStart + otherEnd) / 2];
  return (start < otherMiddle && otherMiddle < end) || (otherStart < middle && middle < otherEnd);
}

function isAbove(one: DOMRect, other: DOMRect): boolean {
  return one.bottom <= other.top + mostOverlap;
}

/** On one line, the first words name all of it, and others what stands next to them. */
function belongsToOther(words: DOMRect, own: DOMRect, others: readonly DOMRect[]): boolean {
  const onLine = others.filter((other) => areLevel(other, own));
  const isBetween = ({ left }: DOMRect) => (left > words.left) !== (left > own.left);
  return onLine.some(isBetween) && onLine.some(({ left }) => left < words.left);
}

/** From the nearest words above the part up to their heading, as long as no other part like it stands between them. */
function findOver(all: readonly Words[], own: DOMRect, others: readonly DOMRect[]): Words[] {
  const columns = others.filter((other) => !areInColumn(other, own));
  const isOwn = ({ box }: Words) => !others.some((other) => areLevel(other, box)) && (columns.length === 0 || (areInColumn(box, own) && !columns.some((other) => areInColumn(box, other))));
  const above = all.filter((words) => isAbove(words.box, own) && isOwn(words)).toSorted((one, other) => other.box.bottom - one.box.bottom);
  const over: Words[] = [];
  for (const words of above) {
    const last = over[0];
    const isApart = last && others.some((other) => isAbove(words.box, other) && isAbove(other, last.box));
    const isNextLine = last && !areLevel(words.box, last.box);
    if (isApart || (isNextLine && (over.some(({ isHeading }) => isHeading) || over.length >= mostLines))) break;
    over.unshift(words);
  }
  return over;
}
