/*
 * Checks which texts get an apostrophe in front, and which get quotes.
 */
import { expect, it } from "vitest";
import { csvCell } from "./csv-cell.ts";

// A hyphen makes "+49 30-123456" a formula, while "-$1,200.50" is a figure and gets quotes only
// for its comma.
it.each([
  ["=HYPERLINK(A1)", "'=HYPERLINK(A1)"], ["@SUM(A1)", "'@SUM(A1)"], ["-1+cmd|' /C calc'!A0", "'-1+cmd|' /C calc'!A0"],
  ["+49 30 123456", "+49 30 123456"], ["+49 30-123456", "'+49 30-123456"], ["+491234567", "'+491234567"],
  ["-5", "-5"], ["-900 EUR", "-900 EUR"], ["-SUM", "'-SUM"], ["-12 %", "-12 %"], ["+3.5%", "+3.5%"], ["-$1,200.50", '"-$1,200.50"'], ["- €5", "- €5"], ["-", "-"],
  ['1 "x"', '"1 ""x"""'],
])("writes %j as %j", (text, cell) => {
  expect(csvCell(text)).toBe(cell);
});
