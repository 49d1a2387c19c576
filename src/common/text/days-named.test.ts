/*
 * Checks dates in digits against days that are named in words, in several languages.
 */
import { expect, it } from "vitest";
import { isDayNamedIn } from "./days-named.ts";

// "01/12/2027" is tried both ways round, "2027-08-01" only as 1 August. "4711" gives no year,
// which ends it early.
it.each([
  ["2027-01-08", "due on 8 January 2027", true],
  ["01/12/2027", "from 12 January 2027 on", true],
  ["08.01.2027", "bis zum 8. Januar 2027", true],
  ["2027-01-08", "para el 8 de enero de 2027", true],
  ["2027-01-08", "January 8th, 2027", true],
  ["2027-01-09", "due on 8 January 2027", false],
  ["2028-01-08", "due on 8 January 2027", false],
  ["2027-08-01", "due on 8 January 2027", false],
  ["4711", "due on 8 January 2027", false],
])("%s is a day of “%s”: %s", (text, others, isNamed) => {
  expect(isDayNamedIn(text, others)).toBe(isNamed);
});
