import { cellsIn, inOrder, rowAbove } from "../rows.ts";
import { cellText, lineOf, linkOf, type Candidate } from "./table-texts.ts";

/** Gives the entries of a part that are built alike; null where it holds something else. */
export function readList(list: Element): Candidate | null {
  if (list.childElementCount < 3 || list.closest("nav, header, footer, table")) return null;
  const kinds = new Map<string, Element[]>();
  for (const child of list.children) {
    const build = `${child.localName}.${[...child.classList].slice(0, 2).join(".")}`;
    kinds.set(build, [...(kinds.get(build) ?? []), child]);
  }
  const [kind = "", entries = []] = [...kinds].sort(([, one], [, other]) => other.length - one.length)[0] ?? [];
  if (entries.length < 3 || entries.length < list.childElementCount / 2) return null;
  const shown = [...inOrder(list, entries)].filter((entry) => entry.checkVisibility());
  const table = readColumns(list, shown) ?? { columns: [], rows: shown.map(readEntry).filter((row) => row.length > 0) };
  return { element: list, kind: `${list.localName} ${kind}`, ...table };
}

function readEntry(entry: Element): string[] {
  const link = linkOf(entry);
  return [...piecesOf(entry), ...(link ? [link.href] : [])];
}

function piecesOf(element: Element): string[] {
  if (!element.checkVisibility()) return [];
  const inner = [...element.children].filter(lineOf);
  const hasOwnText = [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim());
  return inner.length === 0 || hasOwnText ? [lineOf(element)].filter(Boolean) : inner.flatMap(piecesOf);
}

/** Rows of cells that only stand side by side: an empty one keeps its place. */
function readColumns(list: Element, entries: readonly Element[]): Pick<Candidate, "columns" | "rows"> | null {
  const inner = entries.map(innermost);
  const rows = findRowsOf(list, inner);
  const [first, second, third] = rows;
  if (!first || !second) return null;
  const looksOf = (row?: readonly Element[]) => row?.map((cell) => `${cell.localName} ${getComputedStyle(cell).fontWeight}`).join();
  const isFirstHeading = looksOf(first) !== looksOf(second) && looksOf(second) === looksOf(third);
  const above = !isFirstHeading && inner[0] && first[0]?.parentElement === inner[0] ? rowAbove(inner[0]) : null;
  const all = above ? [[...above.children], ...rows] : rows;
  const hasHeading = isFirstHeading || above !== null;

  const width = Math.max(...all.map(({ length }) => length));
  const texts = all.map((row) => Array.from({ length: width }, (_cell, column) => (row[column]?.checkVisibility() ? cellText(row[column]) : "")));
  const links = all.map((row) => row.map(linkOf).find(Boolean));
  const hasLinks = links.slice(hasHeading ? 1 : 0).some(Boolean);
  const isFilled = Array.from({ length: width }, (_cell, column) => texts.some((row) => row[column]));
  const filled = texts.map((row, index) => {
    const link = hasHeading && index === 0 ? "Link" : (links[index]?.href ?? "");
    return [...row.filter((_text, column) => isFilled[column]), ...(hasLinks ? [link] : [])];
  });
  const [heading = []] = filled;
  return { columns: hasHeading ? heading : [], rows: filled.slice(hasHeading ? 1 : 0).filter((row) => row.some(Boolean)) };
}

/** The cells of each row: all of them in one part, or row by row. */
function findRowsOf(list: Element, entries: readonly Element[]): Element[][] {
  const cellsOf = (element: Element) => cellsIn(element, getComputedStyle(element));
  const rows: Element[][] = [];
  let last = Infinity;
  for (const [cell, column] of cellsOf(list) ?? []) {
    if (column <= last) rows.push([]);
    (rows.at(-1) as Element[])[column] = cell;
    last = column;
  }
  if (rows.length > 1) return rows;
  const areAlike = entries.every(({ childElementCount }) => childElementCount === entries[0]?.childElementCount);
  return areAlike && entries.slice(0, 5).some(cellsOf) ? entries.map((row) => [...row.children]) : [];
}

function innermost(element: Element): Element {
  return element.childElementCount === 1 && element.firstElementChild ? innermost(element.firstElementChild) : element;
}
