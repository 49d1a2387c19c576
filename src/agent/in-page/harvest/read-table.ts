import { inOrder } from "../rows.ts";
import { cellText, lineOf, tableKinds, type Candidate } from "./table-texts.ts";

const cellKinds = "td, th, [role=cell], [role=gridcell], [role=columnheader], [role=rowheader]";

export function readTable(table: Element): Candidate {
  // A table inside a cell is a table of its own.
  const own = [...table.querySelectorAll("tr, [role=row]")].filter((row) => row.parentElement?.closest(tableKinds) === table && row.checkVisibility());
  // Sums and page numbers are no entries.
  const body = own.filter((row) => !row.closest("tfoot"));
  const ordered = body[0]?.parentElement ? [...inOrder(body[0].parentElement, body)] : body;
  const cells = ordered.map((row) => [...row.querySelectorAll(cellKinds)].filter((cell) => cell.parentElement?.closest("tr, [role=row]") === row));
  const start = cells.findIndex(isHeading);
  const end = start < 0 ? 0 : cells.findIndex((row, index) => index > start && !isHeading(row));
  const headings = start < 0 ? [] : layOut(cells.slice(start, end < 0 ? undefined : end), true);
  const columns = (headings[0] ?? []).map((_text, index) => [...new Set(headings.map((row) => row[index] ?? ""))].join(" ").trim());
  const rows = layOut(cells.filter((row) => row.length > 0 && !isHeading(row) && !isAcross(row)), false);
  return { element: table, kind: "table", columns: columns.some(Boolean) ? columns : [], rows: rows.filter((row) => row.some(Boolean)) };
}

/** Over a row's buttons stands mostly an empty cell. */
function isHeading(row: readonly Element[]): boolean {
  const isHead = (cell: Element) => cell.localName === "th" || cell.getAttribute("role") === "columnheader";
  return row.some(isHead) && row.every((cell) => isHead(cell) || (cell.closest("thead") !== null && !/\S/.test(cell.textContent ?? "")));
}

/** One cell across all columns says "Loading…", or heads a group. */
function isAcross([cell, ...others]: readonly Element[]): boolean {
  return others.length === 0 && ((cell as HTMLTableCellElement | undefined)?.colSpan ?? 1) > 1;
}

/** Each cell in its own column: one that reaches over several rows counts for each of them. */
function layOut(rows: readonly (readonly Element[])[], isHead: boolean): string[][] {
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
      const text = isHead ? lineOf(cell) : cellText(cell);
      for (let column = 0; column < Math.min(colSpan, 200); column += 1) {
        // Two columns with one number between them would count it twice.
        const own = column === 0 || isHead ? text : "";
        hanging[row.length] = { text: own, rows: rowSpan - 1 };
        row.push(own);
      }
    }
    takeHanging();
    return row;
  });
}
