/** A table or list that may be the one that is wanted. */
export interface Candidate {
  element: Element;
  kind: string;
  columns: string[];
  rows: string[][];
}

export const tableKinds = "table, [role=table], [role=grid], [role=treegrid]";

/** In one line. */
export function lineOf(element: Element): string {
  return ((element as HTMLElement).innerText ?? element.textContent ?? "").replace(/\s+/g, " ").trim();
}

/** A cell's field holds what its text doesn't. */
export function cellText(cell: Element): string {
  const field = cell.querySelector("input:not([type=hidden], [type=password], [type=checkbox], [type=radio]), select, textarea");
  return lineOf(cell) || (field?.checkVisibility() ? (field as HTMLInputElement).value : "");
}

export function linkOf(element: Element): HTMLAnchorElement | null {
  return element.closest<HTMLAnchorElement>("a[href]") ?? element.querySelector<HTMLAnchorElement>("a[href]");
}
