/** The rows that a page shows now. */
export interface PageRows {
  columns: string[];
  rows: string[][];
  /** How the page counts: "1–50 of 612". */
  countText: string;
}

/**
 * Runs in the page: reads its largest table, or the list whose entries are built alike. `near` is words that the
 * table or its heading holds, "" for the largest.
 */
export function readRows(near: string): PageRows {
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? element.textContent ?? "").replace(/\s+/g, " ").trim();
  const isVisible = (element: Element) => element.checkVisibility();

  const roots: (Document | ShadowRoot)[] = [document];
  for (const root of roots) {
    for (const element of root.querySelectorAll("*")) if (element.shadowRoot) roots.push(element.shadowRoot);
  }
  const all = (selector: string) => roots.flatMap((root) => [...root.querySelectorAll(selector)]).filter(isVisible);

  interface Candidate { element: Element; columns: string[]; rows: string[][] }

  /** A cell's field holds what its text doesn't. */
  const cellText = (cell: Element): string => {
    const field = cell.querySelector("input:not([type=hidden], [type=password], [type=checkbox], [type=radio]), select, textarea");
    const value = field && isVisible(field) ? (field as HTMLInputElement).value : "";
    return textOf(cell) || value;
  };
  const readTable = (table: Element): Candidate => {
    const rowSelector = "tr, [role=row]";
    // A table inside a cell is a table of its own.
    const own = [...table.querySelectorAll(rowSelector)].filter((row) => row.parentElement?.closest("table, [role=table], [role=grid], [role=treegrid]") === table);
    const cells = own.filter(isVisible).map((row) => [...row.children].filter((cell) => /^t[dh]$/i.test(cell.tagName) || /cell|header/.test(cell.getAttribute("role") ?? "")));
    const isHeading = (row: Element[]) => row.length > 0 && row.every((cell) => cell.localName === "th" || cell.getAttribute("role") === "columnheader");
    const heading = cells.find(isHeading) ?? [];
    // One cell across all columns says "Loading…", or heads a group.
    const isAcross = ([cell, ...others]: Element[]) => others.length === 0 && ((cell as HTMLTableCellElement | undefined)?.colSpan ?? 1) > 1;
    const rows = cells.filter((row) => row.length > 0 && !isHeading(row) && !isAcross(row)).map((row) => row.map(cellText));
    return { element: table, columns: heading.map(textOf), rows: rows.filter((row) => row.some(Boolean)) };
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
  const findLists = (): Candidate[] => {
    const kindOf = (element: Element) => `${element.localName}.${[...element.classList].slice(0, 2).join(".")}`;
    return all("ul, ol, div, section, main, [role=list], [role=feed], tbody").flatMap((element) => {
      if (element.childElementCount < 3 || element.closest("nav, header, footer, table")) return [];
      const kinds = new Map<string, Element[]>();
      for (const child of element.children) kinds.set(kindOf(child), [...(kinds.get(kindOf(child)) ?? []), child]);
      const entries = [...kinds.values()].sort((one, other) => other.length - one.length)[0] ?? [];
      if (entries.length < 3 || entries.length < element.childElementCount / 2) return [];
      const rows = entries.filter(isVisible).map(readEntry).filter((row) => row.length > 0);
      return [{ element, columns: [], rows }];
    });
  };

  const wanted = near.replace(/\s+/g, " ").trim().toLowerCase();
  const isNear = ({ element }: Candidate) => {
    if (!wanted) return true;
    const heading = element.getAttribute("aria-label") ?? element.previousElementSibling?.textContent ?? "";
    return `${heading} ${textOf(element)}`.toLowerCase().includes(wanted);
  };
  const sizeOf = ({ rows }: Candidate) => rows.reduce((sum, row) => sum + row.join("").length, 0) * Math.min(rows.length, 20);
  const largestOf = (candidates: Candidate[]) => {
    const near = candidates.filter(isNear);
    return (near.length > 0 ? near : candidates).sort((one, other) => sizeOf(other) - sizeOf(one))[0];
  };
  const tables = all("table, [role=table], [role=grid], [role=treegrid]").map(readTable).filter(({ rows }) => rows.length > 0);
  // A table of one row lays a page out.
  const found = largestOf(tables.filter(({ rows }) => rows.length > 1)) ?? largestOf(findLists()) ?? tables[0];

  const counts = /(?:\d[\d.,\s]*\s*(?:-|–|—|to|bis)\s*\d[\d.,\s]*\s*(?:of|von|\/)\s*(?:about\s+)?\d[\d.,]*)|(?:\b\d[\d.,]*\s+(?:results?|entries|records?|items?|rows?|clients?|customers?|invoices?|orders?|jobs?|contacts?|members?|products?|total)\b)|(?:\btotal:?\s*\d[\d.,]*)/i;
  let countText = "";
  // The nearest words that count are those of the table's own frame.
  for (let frame = found?.element.parentElement, height = 0; frame && height < 6 && !countText; frame = frame.parentElement, height++) {
    const outside = [...frame.children].filter((child) => !child.contains(found?.element ?? null)).map(textOf).join("\n").slice(0, 5000);
    countText = counts.exec(outside)?.[0]?.trim() ?? "";
  }
  return { columns: found?.columns ?? [], rows: found?.rows ?? [], countText };
}
