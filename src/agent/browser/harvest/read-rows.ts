import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";
import type { TableSurroundings } from "./survey-table.ts";

/** The rows that a document shows now. */
export interface PageRows {
  columns: string[];
  rows: string[][];
  /** What tells this table or list from others: a page with another one is no continuation. */
  kind: string;
  /** How well it fits what is wanted, to choose among the documents of a page. */
  fit: number;
  /** False when nothing here holds the wanted words. */
  isNear: boolean;
}

export interface HarvestWorld extends PageWorld {
  /** The table or list that was read. */
  daravorHarvested?: Element;
  daravorSurroundings?: TableSurroundings;
}

/**
 * Runs in the page: reads its largest table, or the list whose entries are built alike. `near` is the number of an
 * element in it, or words that the table or its heading holds, "" for the largest.
 */
export async function readRows(near: string): Promise<PageRows> {
  // Half a page has half a table.
  if (document.readyState === "loading") await new Promise((resolve) => document.addEventListener("DOMContentLoaded", resolve, { once: true }));
  const world = globalThis as HarvestWorld;
  const { daravorRows: grid } = world;
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? element.textContent ?? "").replace(/\s+/g, " ").trim();
  const isVisible = (element: Element) => element.checkVisibility();

  const roots: (Document | ShadowRoot)[] = [document];
  for (const root of roots) {
    for (const element of root.querySelectorAll("*")) if (element.shadowRoot) roots.push(element.shadowRoot);
  }
  const all = (selector: string) => roots.flatMap((root) => [...root.querySelectorAll(selector)]).filter(isVisible);

  interface Candidate { element: Element; kind: string; columns: string[]; rows: string[][] }

  /** A cell's field holds what its text doesn't. */
  const cellText = (cell: Element): string => {
    const field = cell.querySelector("input:not([type=hidden], [type=password], [type=checkbox], [type=radio]), select, textarea");
    const value = field && isVisible(field) ? (field as HTMLInputElement).value : "";
    return textOf(cell) || value;
  };
  const tableKinds = "table, [role=table], [role=grid], [role=treegrid]";
  const cellKinds = "td, th, [role=cell], [role=gridcell], [role=columnheader], [role=rowheader]";
  /** Each cell in its own column: one that reaches over several rows counts for each of them. */
  const layOut = (rows: Element[][], isHeading: boolean): string[][] => {
    const hanging: { text: string; rows: number }[] = [];
    return rows.map((cells) => {
      const row: string[] = [];
      const takeHanging = () => {
        for (let above = hanging[row.length]; above && above.rows > 0; above = hanging[row.length]) {
          above.rows -= 1;
          row.push(above.text);
        }
      };
      for (const cell of cells) {
        takeHanging();
        const { colSpan = 1, rowSpan = 1 } = cell as Partial<HTMLTableCellElement>;
        const text = isHeading ? textOf(cell) : cellText(cell);
        for (let column = 0; column < Math.min(colSpan, 200); column += 1) {
          // Two columns with one number between them would count it twice.
          const own = column === 0 || isHeading ? text : "";
          hanging[row.length] = { text: own, rows: rowSpan - 1 };
          row.push(own);
        }
      }
      takeHanging();
      return row;
    });
  };
  const readTable = (table: Element): Candidate => {
    // A table inside a cell is a table of its own.
    const own = [...table.querySelectorAll("tr, [role=row]")].filter((row) => row.parentElement?.closest(tableKinds) === table && isVisible(row));
    // Sums and page numbers are no entries.
    const body = own.filter((row) => !row.closest("tfoot"));
    const inBody = grid && body[0]?.parentElement ? [...grid.inOrder(body[0].parentElement, body)] : body;
    const cells = inBody.map((row) => [...row.querySelectorAll(cellKinds)].filter((cell) => cell.parentElement?.closest("tr, [role=row]") === row));
    const isHead = (cell: Element) => cell.localName === "th" || cell.getAttribute("role") === "columnheader";
    // Over a row's buttons stands mostly an empty cell.
    const isHeading = (row: Element[]) => row.some(isHead) && row.every((cell) => isHead(cell) || (cell.closest("thead") !== null && !/\S/.test(cell.textContent ?? "")));
    const start = cells.findIndex(isHeading);
    const end = start < 0 ? 0 : cells.findIndex((row, index) => index > start && !isHeading(row));
    const headings = start < 0 ? [] : layOut(cells.slice(start, end < 0 ? undefined : end), true);
    const columns = (headings[0] ?? []).map((_text, index) => [...new Set(headings.map((row) => row[index] ?? ""))].join(" ").trim());
    // One cell across all columns says "Loading…", or heads a group.
    const isAcross = ([cell, ...others]: Element[]) => others.length === 0 && ((cell as HTMLTableCellElement | undefined)?.colSpan ?? 1) > 1;
    const rows = layOut(cells.filter((row) => row.length > 0 && !isHeading(row) && !isAcross(row)), false);
    return { element: table, kind: "table", columns: columns.some(Boolean) ? columns : [], rows: rows.filter((row) => row.some(Boolean)) };
  };

  const readEntry = (entry: Element): string[] => {
    const pieces: string[] = [];
    const walk = (element: Element) => {
      if (!isVisible(element)) return;
      const inner = [...element.children].filter((child) => textOf(child));
      const hasOwnText = [...element.childNodes].some((node) => node.nodeType === 3 && node.textContent?.trim());
      if (inner.length === 0 || hasOwnText) {
        const text = textOf(element);
        if (text) pieces.push(text);
      } else for (const child of inner) walk(child);
    };
    walk(entry);
    const link = entry.closest("a[href]") ?? entry.querySelector("a[href]");
    return link ? [...pieces, (link as HTMLAnchorElement).href] : pieces;
  };
  /** Rows of cells that only stand side by side: an empty one keeps its place. */
  const readColumns = (list: Element, entries: Element[]): Pick<Candidate, "columns" | "rows"> | null => {
    const innermost = (element: Element): Element => (element.childElementCount === 1 && element.firstElementChild ? innermost(element.firstElementChild) : element);
    const inner = entries.map(innermost);
    const cellsIn = (element: Element) => grid?.cellsIn(element, getComputedStyle(element)) ?? null;
    let rows: Element[][] = [];
    let last = Infinity;
    for (const [cell, column] of cellsIn(list) ?? []) {
      if (column <= last) rows.push([]);
      (rows.at(-1) as Element[])[column] = cell;
      last = column;
    }
    const isAlike = ({ childElementCount }: Element) => childElementCount === inner[0]?.childElementCount;
    if (rows.length < 2) rows = inner.every(isAlike) && inner.slice(0, 5).some(cellsIn) ? inner.map((row) => [...row.children]) : [];
    const [first, second, third] = rows;
    if (!first || !second) return null;
    const looksOf = (row?: Element[]) => row?.map((cell) => `${cell.localName} ${getComputedStyle(cell).fontWeight}`).join();
    const isHeading = looksOf(first) !== looksOf(second) && looksOf(second) === looksOf(third);
    const above = !isHeading && inner[0] && first[0]?.parentElement === inner[0] ? grid?.rowAbove(inner[0]) : null;
    const all = above ? [[...above.children], ...rows] : rows;
    const width = Math.max(...all.map(({ length }) => length));
    const texts = all.map((row) => Array.from({ length: width }, (_cell, column) => (row[column] && isVisible(row[column]) ? cellText(row[column]) : "")));
    const links = all.map((row) => row.map((cell) => cell.closest("a[href]") ?? cell.querySelector("a[href]")).find(Boolean) as HTMLAnchorElement | undefined);
    const hasHeading = isHeading || Boolean(above);
    const hasLinks = links.slice(hasHeading ? 1 : 0).some(Boolean);
    const isFilled = Array.from({ length: width }, (_cell, column) => texts.some((row) => row[column]));
    const filled = texts.map((row, index) => {
      const link = hasHeading && index === 0 ? "Link" : (links[index]?.href ?? "");
      return [...row.filter((_text, column) => isFilled[column]), ...(hasLinks ? [link] : [])];
    });
    const [heading = []] = filled;
    return { columns: hasHeading ? heading : [], rows: filled.slice(hasHeading ? 1 : 0).filter((row) => row.some(Boolean)) };
  };
  const findLists = (): Candidate[] => {
    const kindOf = (element: Element) => `${element.localName}.${[...element.classList].slice(0, 2).join(".")}`;
    return all("ul, ol, div, section, main, body, [role=list], [role=feed], tbody").flatMap((element) => {
      if (element.childElementCount < 3 || element.closest("nav, header, footer, table")) return [];
      const kinds = new Map<string, Element[]>();
      for (const child of element.children) kinds.set(kindOf(child), [...(kinds.get(kindOf(child)) ?? []), child]);
      const [kind = "", entries = []] = [...kinds].sort(([, one], [, other]) => other.length - one.length)[0] ?? [];
      if (entries.length < 3 || entries.length < element.childElementCount / 2) return [];
      const shown = [...(grid?.inOrder(element, entries) ?? entries)].filter(isVisible);
      const table = readColumns(element, shown) ?? { columns: [], rows: shown.map(readEntry).filter((row) => row.length > 0) };
      return [{ element, kind: `${element.localName} ${kind}`, ...table }];
    });
  };

  const wanted = near.replace(/\s+/g, " ").trim().toLowerCase();
  const pointed = world.__vyraElementMap?.get(/^\[?#(\d+)\]?$/.exec(wanted)?.[1] ?? "");
  const headings = all("h1, h2, h3, h4, h5, h6, [role=heading]");
  /** 2 for the table of that heading, 1 for one that only holds the words. */
  const nearnessOf = ({ element }: Candidate): number => {
    if (!wanted) return 2;
    if (pointed) return element.contains(pointed) ? 2 : 0;
    const heading = headings.findLast((before) => (before.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0);
    const names = [element.getAttribute("aria-label"), element.previousElementSibling?.textContent, heading?.textContent];
    if (names.some((name) => name?.replace(/\s+/g, " ").toLowerCase().includes(wanted))) return 2;
    return textOf(element).toLowerCase().includes(wanted) ? 1 : 0;
  };
  const sizeOf = ({ rows }: Candidate) => rows.reduce((sum, row) => sum + row.join("").length, 0) * Math.min(rows.length, 20);
  const largestOf = (candidates: Candidate[]) => {
    const nearness = new Map(candidates.map((candidate) => [candidate, nearnessOf(candidate)]));
    const rankOf = (candidate: Candidate) => (nearness.get(candidate) ?? 0) * 1e12 + Math.min(sizeOf(candidate), 1e9);
    return candidates.sort((one, other) => rankOf(other) - rankOf(one))[0];
  };
  const tables = all(tableKinds).map(readTable);
  const filled = tables.filter(({ rows }) => rows.length > 0);
  // A table of one row lays a page out.
  const table = largestOf(filled.filter(({ rows }) => rows.length > 1));
  const list = table && nearnessOf(table) === 2 ? undefined : largestOf(findLists());
  const isListMeant = list && (!table || nearnessOf(list) > nearnessOf(table));
  const found = (isListMeant ? list : table) ?? filled[0];
  world.daravorHarvested = found?.element;
  if (!found) return { columns: [], rows: [], kind: "", fit: 0, isNear: false };
  // A heading that stays while its rows scroll is often a table of its own.
  const width = found.rows[0]?.length;
  const apart = found.kind === "table" ? tables.find(({ rows, columns }) => rows.length === 0 && columns.length === width) : undefined;
  const columns = found.columns.length > 0 ? found.columns : (apart?.columns ?? []);
  const nearness = nearnessOf(found);
  const fit = nearness * 1e12 + (found.kind === "table" ? 1e10 : 0) + Math.min(sizeOf(found), 1e9);
  return { columns, rows: found.rows, kind: `${found.kind} ${columns.join()}`, fit, isNear: nearness > 0 };
}

export function isSame({ rows }: PageRows, other: PageRows): boolean {
  return JSON.stringify(rows) === JSON.stringify(other.rows);
}
