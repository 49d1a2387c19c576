import { numbered } from "../found.ts";
import { whileReading } from "../reading.ts";
import { harvested } from "./harvested.ts";
import { readList } from "./read-list.ts";
import { readTable } from "./read-table.ts";
import { lineOf, tableKinds, type Candidate } from "./table-texts.ts";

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

const listKinds = "ul, ol, div, section, main, body, [role=list], [role=feed], tbody";

/**
 * Reads the largest table of the page, or the list whose entries are built alike. `near` is the number of an element in it, or
 * words that the table or its heading holds, "" for the largest.
 */
export async function readRows(near: string): Promise<PageRows> {
  // Half a page has half a table.
  if (document.readyState === "loading") await new Promise((resolve) => document.addEventListener("DOMContentLoaded", resolve, { once: true }));
  return whileReading(() => findRows(near));
}

function findRows(near: string): PageRows {
  const all = seenIn(rootsIn(document));
  const nearnessOf = judgeNearness(near, all("h1, h2, h3, h4, h5, h6, [role=heading]"));
  const tables = all(tableKinds).map(readTable);
  const filled = tables.filter(({ rows }) => rows.length > 0);
  // A table of one row lays a page out.
  const table = largestOf(filled.filter(({ rows }) => rows.length > 1), nearnessOf);
  const list = table && nearnessOf(table) === 2 ? undefined : largestOf(all(listKinds).flatMap((part) => readList(part) ?? []), nearnessOf);
  const isListMeant = list && (!table || nearnessOf(list) > nearnessOf(table));
  const found = (isListMeant ? list : table) ?? filled[0];
  harvested.table = found?.element;
  if (!found) return { columns: [], rows: [], kind: "", fit: 0, isNear: false };
  // A heading that stays while its rows scroll is often a table of its own.
  const width = found.rows[0]?.length;
  const apart = found.kind === "table" ? tables.find(({ rows, columns }) => rows.length === 0 && columns.length === width) : undefined;
  const columns = found.columns.length > 0 ? found.columns : (apart?.columns ?? []);
  const nearness = nearnessOf(found);
  const fit = nearness * 1e12 + (found.kind === "table" ? 1e10 : 0) + Math.min(sizeOf(found), 1e9);
  return { columns, rows: found.rows, kind: `${found.kind} ${columns.join()}`, fit, isNear: nearness > 0 };
}

function rootsIn(root: Document | ShadowRoot): (Document | ShadowRoot)[] {
  return [root, ...[...root.querySelectorAll("*")].flatMap(({ shadowRoot }) => (shadowRoot ? rootsIn(shadowRoot) : []))];
}

function seenIn(roots: readonly (Document | ShadowRoot)[]): (selector: string) => Element[] {
  return (selector) => roots.flatMap((root) => [...root.querySelectorAll(selector)]).filter((element) => element.checkVisibility());
}

/** 2 for the table of that heading, 1 for one that only holds the words. */
function judgeNearness(near: string, headings: readonly Element[]): (candidate: Candidate) => number {
  const wanted = near.replace(/\s+/g, " ").trim().toLowerCase();
  const pointed = numbered().get(/^\[?#(\d+)\]?$/.exec(wanted)?.[1] ?? "");
  return ({ element }) => {
    if (!wanted) return 2;
    if (pointed) return element.contains(pointed) ? 2 : 0;
    const heading = headings.findLast((before) => (before.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0);
    const names = [element.getAttribute("aria-label"), element.previousElementSibling?.textContent, heading?.textContent];
    if (names.some((name) => name?.replace(/\s+/g, " ").toLowerCase().includes(wanted))) return 2;
    return lineOf(element).toLowerCase().includes(wanted) ? 1 : 0;
  };
}

function sizeOf({ rows }: Candidate): number {
  return rows.reduce((sum, row) => sum + row.join("").length, 0) * Math.min(rows.length, 20);
}

function largestOf(candidates: Candidate[], nearnessOf: (candidate: Candidate) => number): Candidate | undefined {
  const ranks = new Map(candidates.map((candidate) => [candidate, nearnessOf(candidate) * 1e12 + Math.min(sizeOf(candidate), 1e9)]));
  return candidates.sort((one, other) => (ranks.get(other) ?? 0) - (ranks.get(one) ?? 0))[0];
}
