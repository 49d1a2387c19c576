/*
 * Joins the pieces of a table that are read one after another, and turns the result into CSV. Rows
 * count as equal when their JSON text is, so cell order and every character matter. Nothing here
 * keeps state or changes its input.
 */
import { csvCell } from "#common/text/csv-cell.ts";
import type { PageRows } from "../../in-page/harvest/read-rows.ts";

const longestOverlap = 200;

export function isSame({ rows }: PageRows, other: PageRows): boolean {
  return JSON.stringify(rows) === JSON.stringify(other.rows);
}

/** Rows of a page that grows, or that shows the next piece of a long list: each is kept once. */
export function joinGrowingRows(known: readonly string[][], shown: readonly string[][]): string[][] {
  const keys = known.map((row) => JSON.stringify(row));
  const shownKeys = shown.map((row) => JSON.stringify(row));
  const most = Math.min(keys.length, shownKeys.length);
  if (most === keys.length && keys.every((key, index) => key === shownKeys[index])) return [...shown];
  // Tries the longest overlap first: a,b,c then b,c,d share two rows and give a,b,c,d. A shorter
  // match could repeat rows.
  for (let length = Math.min(most, longestOverlap); length > 0; length--) {
    const start = keys.length - length;
    if (shownKeys.slice(0, length).every((key, index) => key === keys[start + index])) return [...known, ...shown.slice(length)];
  }
  // Without an overlap, rows known from anywhere on the page drop out, but repeats within `shown`
  // stay.
  const before = new Set(keys);
  return [...known, ...shown.filter((_row, index) => !before.has(shownKeys[index] ?? ""))];
}

/** What "101–150 of 1,612" or "1.612 results" says; 0 when it says nothing. */
export function countsIn(countText: string): { from: number; total: number } {
  const numbers = (countText.match(/\d{1,3}(?:[.,\s]\d{3})+(?!\d)|\d+/g) ?? []).map((written) => Number(written.replace(/\D/g, "")));
  // "101–150 of 1,612" gives 101 and 1612; "612 clients" has no range, so `from` is 0.
  return { from: numbers.length > 2 ? (numbers[0] ?? 0) : 0, total: numbers.at(-1) ?? 0 };
}

export function toCsv(columns: readonly string[], rows: readonly string[][]): string {
  return [columns, ...rows].filter((row) => row.length > 0).map((row) => row.map(csvCell).join(",")).join("\r\n");
}
