import { boxOf } from "../boxes.ts";
import { headingsOver, readHeadings } from "../headings.ts";
import { perReading } from "../reading.ts";
import { tidy } from "../texts.ts";

const mostCompared = 300;
const mostAround = 6;
const rows = "tr, [role=row]";
const entries = "li, [role=listitem], [role=treeitem]";

/** What tells a part from those like it that stand under another title: "Room A" may be in two towns. */
export function titlesOver(part: Element, alike: readonly Element[]): string[] {
  const all = alike.length > 0 ? readHeadings() : [];
  const titleOf = (element: Element) => titleRowOver(element) ?? headingsOver(element, all)[0]?.owner;
  const title = alike.length > 0 ? titleOf(part) : undefined;
  const isTelling = title && alike.slice(0, mostCompared).some((other) => titleOf(other) !== title);
  const over = [isTelling ? title : undefined, openerOf(part), ...cellsOverRows(part)].map((some) => (some as HTMLElement | undefined)?.innerText);
  return [...over, alike.length > 0 ? entryOver(part) : ""].map(tidy).filter(Boolean);
}

/** In a list within a list, the outer entry tells which of two with one name it is. */
function entryOver(part: Element): string {
  const outer = part.closest(entries)?.parentElement?.closest<HTMLElement>(entries);
  return outer?.innerText.trim().split("\n")[0] ?? "";
}

const knownTitleRows = perReading(() => new Map<HTMLTableElement, HTMLTableRowElement[]>());

/** In many a table, a row with a single cell names all below it. */
function titleRowOver(part: Element): Element | undefined {
  const row = part.closest("tr");
  const table = row?.closest("table");
  if (!row || !table) return undefined;
  const titles = knownTitleRows().get(table) ?? [...table.rows].filter(({ cells }) => cells.length === 1 && (cells[0]?.colSpan ?? 1) > 1);
  knownTitleRows().set(table, titles);
  return titles.findLast(({ rowIndex }) => rowIndex < row.rowIndex);
}

/** What has folded out the place in which the part stands. */
function openerOf(part: Element): Element | undefined {
  let around: Element | null = part;
  for (let height = 0; around && height < mostAround; height += 1, around = around.parentElement) {
    const before = around.localName === "summary" ? null : around.previousElementSibling;
    const opener = before?.matches("[aria-expanded=true], details[open] > summary") ? before : before?.querySelector(":scope > [aria-expanded=true]");
    if (opener) return opener;
  }
  return undefined;
}

/** A name may stand once for several rows. */
function cellsOverRows(part: Element): Element[] {
  const row = part.closest(rows);
  const middle = row ? (boxOf(row).top + boxOf(row).bottom) / 2 : 0;
  const cells = [...(row?.closest("table, [role=table], [role=grid]")?.querySelectorAll("[rowspan], [aria-rowspan]") ?? [])];
  return cells.filter((cell) => !row?.contains(cell) && boxOf(cell).top < middle && boxOf(cell).bottom > middle);
}
