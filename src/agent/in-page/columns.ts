import { boxOf } from "./boxes.ts";
import { perReading } from "./reading.ts";

/** How long the words of a part may be that is still one. */
export const longest = { row: 400, cell: 80, entry: 200 };
export const wholes = "table, iframe, ul, ol, dl, pre, [role=list], [role=table], [role=grid]";
const highestRow = 120;
const mostCells = 40;
/** Beside the words of a row, they are no column of it. */
const pictures = "img, svg, i, input, button, canvas";

type Columns = Map<Element, number>;

/** A form's field may hide what is asked here. */
export function childrenOf(element: Element): Element[] {
  return [...(Reflect.get(Element.prototype, "children", element) as HTMLCollection)];
}

export function isWithin(element: Element, length: number): boolean {
  return (element.textContent?.length ?? 0) <= length && !element.querySelector(wholes);
}

function boxesOf(element: Element): DOMRect[] {
  return childrenOf(element).map(boxOf);
}

function hasOwnWords(element: Element): boolean {
  return [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && /\S/.test((node as Text).data));
}

type Side = readonly ["nextElementSibling", "firstElementChild"] | readonly ["previousElementSibling", "lastElementChild"];
const below = ["nextElementSibling", "firstElementChild"] as const;
const above = ["previousElementSibling", "lastElementChild"] as const;

/** What stands above or below a row, also where the list under a heading lies in a part of its own. */
function nearRows(row: Element, sides: readonly Side[]): Element[] {
  const near: Element[] = [];
  for (const [side, inner] of sides) {
    let [around, beside]: (Element | null)[] = [row, row[side]];
    for (let height = 0; !beside && around && height < 3; height += 1) {
      around = around.parentElement;
      beside = around?.[side] ?? null;
    }
    for (let depth = 0; beside && !(beside instanceof HTMLFormElement) && depth < 5; depth += 1) {
      // A long list may begin with an empty part that is as high as the rows before.
      near.push(beside, ...(beside[side] ? [beside[side]] : []));
      beside = beside[inner];
    }
  }
  return near;
}

/** The numbers of a row's cells, as long as another row has the same columns. What neither of them shows is none. */
export function columnsOf(row: Element): Columns | null {
  const count = row.childElementCount;
  if (row instanceof HTMLFormElement || count < 2 || count > mostCells) return null;
  // Most parts stand below each other, which the first two tell.
  const [first, second] = [row.firstElementChild as Element, row.firstElementChild?.nextElementSibling as Element].map(boxOf) as [DOMRect, DOMRect];
  if (first.width > 0 && second.width > 0 && second.left < first.right - 1) return null;
  return columnsOfWidest(row) ?? matchColumns(row, [below, above])?.columns ?? columnsOfHeading(row);
}

/** The heading of a table often lies apart from its rows, and has no cell for all that these have. */
function columnsOfHeading(row: Element): Columns | null {
  const cells = childrenOf(row).filter((cell) => boxOf(cell).width > 0);
  if (cells.length < 3 || !areBeside(cells.map(boxOf)) || !isWithin(row, longest.row) || hasOwnWords(row)) return null;
  for (const other of firstRowsBelow(row)) {
    const others = childrenOf(other);
    const places = cells.map((cell) => others.findIndex((one) => Math.abs(boxOf(one).left - boxOf(cell).left) < 2));
    if (places.some((place, index) => place <= (places[index - 1] ?? -1))) continue;
    // The cells of real tables count as they stand.
    const isTableRow = other.getAttribute("role") === "row" || getComputedStyle(other).display === "table-row";
    const columns = isTableRow ? null : (columnsOfWidest(other) ?? matchColumns(other, [below, above])?.columns);
    // So many places in common are no chance.
    if (columns || isTableRow || cells.length > 4) return new Map(cells.map((cell, index) => [cell, columns?.get(others[places[index] as number] as Element) ?? places[index] as number]));
  }
  return null;
}

/** Down to where a list begins, however deep in what follows. */
function firstRowsBelow(row: Element): Element[] {
  let [around, beside]: (Element | null)[] = [row, row.nextElementSibling];
  for (let height = 0; !beside && around && height < 3; height += 1) {
    around = around.parentElement;
    beside = around?.nextElementSibling ?? null;
  }
  const rows: Element[] = [];
  for (let depth = 0; beside && !(beside instanceof HTMLFormElement) && depth < 12; depth += 1) {
    if (beside.childElementCount > 2) rows.push(beside);
    // A long list may begin with an empty part that is as high as the rows before.
    beside = beside.firstElementChild ?? beside.nextElementSibling;
  }
  return rows;
}

const widestRows = perReading(() => new Map<Element, Element | null>());

/** Some lists leave out the cells that would be empty. Then the place of each tells which column it is. */
function columnsOfWidest(row: Element): Columns | null {
  const list = row.parentElement;
  if (!list) return null;
  const known = widestRows().get(list);
  const widest = known === undefined ? findWidest(row, list) : known;
  widestRows().set(list, widest);
  if (!widest || widest.childElementCount <= row.childElementCount || !isWithin(row, longest.row) || hasOwnWords(row)) return null;
  const lefts = boxesOf(widest).map(({ left }) => left);
  const places = boxesOf(row).map(({ left }) => lefts.findIndex((other) => Math.abs(left - other) < 2));
  const isInOrder = places.every((place, index) => place > (places[index - 1] ?? -1));
  return isInOrder ? new Map(childrenOf(row).map((cell, index) => [cell, places[index] ?? 0])) : null;
}

function findWidest(row: Element, list: Element): Element | null {
  const rows = [...nearRows(childrenOf(list)[0] ?? row, [above]), ...childrenOf(list).slice(0, 60)];
  const all = rows.filter((other) => !(other instanceof HTMLFormElement) && other.childElementCount <= mostCells);
  const counts = all.map(({ childElementCount }) => childElementCount);
  return new Set(counts.filter((count) => count > 1)).size > 1 ? (all[counts.indexOf(Math.max(...counts))] ?? null) : null;
}

/** The row above one, where both have the same columns. */
export function rowAbove(row: Element): Element | null {
  return matchColumns(row, [above])?.other ?? null;
}

function matchColumns(row: Element, sides: readonly Side[]): { columns: Columns; other: Element } | null {
  const boxes = boxesOf(row);
  if (!areBeside(boxes.filter(({ width }) => width > 0)) || !isWithin(row, longest.row) || hasOwnWords(row)) return null;
  const firstShown = childrenOf(row).find((_child, index) => boxes[index]?.width);
  if (!firstShown || getComputedStyle(firstShown).display === "inline") return null;
  const others = nearRows(row, sides).filter(({ childElementCount }) => childElementCount === boxes.length).map((element) => ({ element, places: boxesOf(element) }));
  const other = others.find(({ places }) => areAligned(places, boxes));
  if (!other) return null;
  const isColumn = (cell: Element, index: number) => {
    const both = [cell, other.element.children[index] as Element];
    const isPicture = (part: Element) => part.matches(pictures) || part.querySelector(pictures) !== null;
    return Boolean(boxes[index]?.width || other.places[index]?.width) && (both.some((part) => /\S/.test(part.textContent ?? "")) || !both.some(isPicture));
  };
  let number = -1;
  const columns = childrenOf(row).map((child, index) => [child, isColumn(child, index) ? (number += 1) : Math.max(number, 0)] as const);
  return { columns: new Map(columns), other: other.element };
}

function areBeside(shown: readonly DOMRect[]): boolean {
  if (shown.length < 2 || Math.max(...shown.map(({ height }) => height)) > highestRow) return false;
  return shown.every(({ left, top }, index) => {
    const before = shown[index - 1];
    return !before || (left >= before.right - 1 && top < before.bottom);
  });
}

function areAligned(places: readonly DOMRect[], boxes: readonly DOMRect[]): boolean {
  const pairs = places.map((place, index) => [place, boxes[index] as DOMRect] as const).filter((pair) => pair.every(({ width }) => width > 0));
  return pairs.length > 1 && pairs.every(([one, two]) => (Math.abs(one.left - two.left) < 2 || Math.abs(one.right - two.right) < 2) && one.top !== two.top);
}

/** All cells of a table in one part: the next row begins where the browser has begun another line. */
export function columnsOfGrid(grid: Element, columns: string): Columns | null {
  const count = columns.split(" ").length;
  if (count < 2 || count > mostCells || grid.childElementCount < count * 2 || hasOwnWords(grid)) return null;
  if (childrenOf(grid).slice(0, 200).some((cell) => !isWithin(cell, longest.cell))) return null;
  const boxes = boxesOf(grid);
  if (boxes.some(({ height }) => height > highestRow)) return null;
  const lefts = [...new Set(boxes.filter(({ width }) => width > 0).map(({ left }) => Math.round(left)))].sort((one, other) => one - other);
  if (lefts.length > count) return null;
  return new Map(childrenOf(grid).flatMap((cell, index) => (boxes[index]?.width ? [[cell, lefts.indexOf(Math.round(boxes[index].left))]] : [])));
}

/** A term and what is said about it, which may be nothing. */
export function columnsOfTerms(list: Element): Columns | null {
  const isShort = childrenOf(list).every((part) => part.matches("dt, dd") && isWithin(part, longest.entry));
  return isShort ? new Map(childrenOf(list).map((part) => [part, part.localName === "dt" ? 0 : 1])) : null;
}
