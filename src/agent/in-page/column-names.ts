import { boxOf } from "./boxes.ts";
import { childrenOf } from "./columns.ts";
import { perReading } from "./reading.ts";

const longestHead = 40;
const fields = "input:not([type=checkbox], [type=radio], [type=hidden]), textarea, select";
/** Those of a list lie deep in it, and its heading may have a place of its own above. */
const highest = 10;

/** The row that an element stands in, also where a table is made of plain parts. */
export function rowOf(element: Element): Element | null {
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (around.matches("tr, li, [role=row], [role=listitem]") || isRow(around)) return around;
  }
  return null;
}

/** At least three parts side by side. */
function isRow(element: Element): boolean {
  const { childElementCount, firstElementChild, lastElementChild } = element;
  if ((childElementCount as unknown) === undefined || childElementCount < 3 || !firstElementChild || !lastElementChild) return false;
  const [first, last] = [boxOf(firstElementChild), boxOf(lastElementChild)];
  return first.right <= last.left + 2 && first.bottom > last.top;
}

/** What the column is called that an element stands in; "" for none. */
export function columnNameOf(element: Element): string {
  const table = element.closest("table, [role=table], [role=grid], [role=treegrid]");
  if (table) {
    const above = headsIn(table).filter((head) => isAbove(head, element));
    // One that lies over several columns may hold the list's own buttons.
    return wordsOf(above.findLast((head) => ((head as Partial<HTMLTableCellElement>).colSpan ?? 1) === 1) ?? above.at(-1));
  }
  if (element.matches("[name]")) return "";
  let row = element.parentElement;
  while (row && !isRow(row)) row = row.parentElement;
  const head = row && headOf(row);
  return head ? wordsOf(childrenOf(head).find((cell) => isAbove(cell, element))) : "";
}

const knownHeads = perReading(() => new Map<Element, Element[]>());

function headsIn(table: Element): Element[] {
  const known = knownHeads().get(table) ?? [...table.querySelectorAll("th, [role=columnheader]")];
  knownHeads().set(table, known);
  return known;
}

function isAbove(head: Element, element: Element): boolean {
  const box = boxOf(element);
  const middle = (box.left + box.right) / 2;
  const { left, right, bottom, width } = boxOf(head);
  return width > 0 && bottom <= box.top + 2 && ((left <= middle && right >= middle) || (left >= box.left && right <= box.right));
}

function wordsOf(head: Element | undefined): string {
  const text = (head as HTMLElement | undefined)?.innerText?.replace(/\s+/g, " ").trim() ?? "";
  return text.length <= longestHead ? text : "";
}

const knownHeadRows = perReading(() => new Map<string, Element | null>());

/** The row of names above those with the same columns, which may have a place of its own; null for none. */
function headOf(row: Element): Element | null {
  const columns = leftsOf(row).join();
  const known = knownHeadRows().get(columns);
  if (known !== undefined) return known;
  let head: Element | null = null;
  for (let [around, height]: [Element | null, number] = [row, 0]; around && !head && height < highest; around = around.parentElement, height += 1) {
    const beside = around.parentElement ? childrenOf(around.parentElement) : [];
    const before = beside.slice(0, Math.max(beside.indexOf(around), 0));
    // In a long list, only its ends can be one.
    const parts = [...before.slice(0, 4), ...before.slice(4).slice(-4)].flatMap((part) => [part, ...[...part.querySelectorAll("*")].slice(0, 40)]);
    head = parts.find((part) => isHead(part, row)) ?? null;
  }
  knownHeadRows().set(columns, head);
  return head;
}

function leftsOf(row: Element): number[] {
  return childrenOf(row).map((cell) => Math.round(boxOf(cell).left));
}

function isHead(part: Element, row: Element): boolean {
  if (!isRow(part) || part.querySelector(fields) || boxOf(part).bottom > boxOf(row).top + 2) return false;
  const [lefts, own] = [leftsOf(part), leftsOf(row)];
  if (lefts.filter((left) => own.some((other) => Math.abs(left - other) <= 2)).length < Math.max(3, lefts.length * 0.7)) return false;
  // Other rows of the table are built like this one, and hold numbers.
  const isUnlike = part.localName !== row.localName || (part.classList.length > 0 && [...part.classList].every((name) => !row.classList.contains(name)));
  const isForm = row.querySelectorAll(fields).length > own.length / 2;
  return isUnlike || isForm || (!/\d/.test(part.textContent ?? "") && /\d/.test(row.textContent ?? ""));
}
