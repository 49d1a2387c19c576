/*
 * Checks which calendar days a phrase stands for, seen from a fixed evening, and that text without
 * a usable day comes back unchanged.
 */
import { expect, it } from "vitest";
import { localDay } from "../text/local-day.ts";
import { daysMeantIn } from "./days-meant.ts";

it.each([
  ["What did we do yesterday?", "2026-12-30", "2026-12-30"],
  ["today", "2026-12-31", "2026-12-31"],
  ["Was war gestern?", "2026-12-30", "2026-12-30"],
  ["the quote from 12 days ago", "2026-12-19", "2026-12-19"],
  ["What did we decide last week?", "2026-12-21", "2026-12-27"],
  ["Letzten Monat", "2026-11-01", "2026-11-30"],
  ["as on last thursday", "2026-12-24", "2026-12-24"],
  ["2026-12-05", "2026-12-05", "2026-12-05"],
  ["the quote from 5.12.2026", "2026-12-05", "2026-12-05"],
])("%j speaks of %s to %s", (text, first, last) => {
  // Months count from 0, so this is Thursday, 31 December 2026. "Last thursday" is therefore a
  // full week back, and last week starts 3 + 7 = 10 days earlier, on the 21st.
  const { spans } = daysMeantIn(text, new Date(2026, 11, 31, 18));
  // A span ends at the first moment after it, so one millisecond less gives its last day.
  expect(spans.map(({ from, to }) => [localDay(from), localDay(to - 1)])).toEqual([[first, last]]);
});

it("leaves the rest of a text, and other numbers", () => {
  expect(daysMeantIn("the fence, yesterday").rest.trim()).toBe("the fence,");
  for (const text of ["12 days of work for Maria", "due 2027-02-01", "due 1.2.2027", "order 2026-13-45", "invoice RE-2026-12-05"]) expect(daysMeantIn(text, new Date(2026, 11, 31))).toEqual({ spans: [], rest: text });
});
