import { boxOf } from "./boxes.ts";
import { groupBy } from "./group-by.ts";
import { perReading } from "./reading.ts";
import { lastingWords } from "./texts.ts";

const rows = "[role=row], tr";
const grids = "[role=grid], [role=treegrid], [role=table]";

const knownRows = perReading(() => new Map<Element, Map<string, Element[]>>());

/**
 * A part of the row that an element stands in, among all parts of that row from the left. Many tables keep their first columns in view
 * by drawing them in a pane of their own: who is to be paid stands there, and the button in another one.
 */
export function withPanes(part: Element, element: Element): Element[] {
  const row = element.closest(rows);
  const table = row?.closest(grids) ?? (row?.hasAttribute("aria-rowindex") ? row.parentElement?.parentElement : null);
  if (!row || !table || (part !== row && part.contains(row))) return [part];
  const panes = rowsIn(table).get(placeOf(row)) ?? [];
  const others = panes.filter((pane) => !pane.contains(row) && !row.contains(pane));
  return [part, ...others].sort((one, other) => boxOf(one).left - boxOf(other).left);
}

function rowsIn(table: Element): Map<string, Element[]> {
  const known = knownRows().get(table);
  if (known) return known;
  const places = groupBy([...table.querySelectorAll(rows)], placeOf);
  knownRows().set(table, places);
  return places;
}

/** The same for all parts of a row. */
function placeOf(row: Element): string {
  const { top, height } = boxOf(row);
  return [row.getAttribute("aria-rowindex"), Math.round(top), Math.round(height)].join();
}

/** The words of the row that an element stands in, or of a part of it, that don't change by themselves. */
export function lastingWordsAround(part: Element, element: Element): string {
  return withPanes(part, element).map(lastingWords).filter(Boolean).join(" ");
}
