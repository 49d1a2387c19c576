/*
 * Checks both readers of numbers, typedNumber for a bare number and typedAmount for one with a
 * currency or unit around it.
 */
import { expect, it } from "vitest";
import { typedAmount, typedNumber } from "./typed-number.ts";

// "1.850" is already a number to JavaScript and stays 1.85, while "1,850" isn't, so its comma
// counts as a mark of thousands. In "1,850,5" the same mark can't also begin the decimals, hence
// NaN.
it.each<[string, number]>([
  ["1,850", 1850], ["1,234,567.5", 1_234_567.5], ["-1,000", -1000], [" 1.25 ", 1.25],
  ["1,25", 1.25], ["0,125", 0.125], ["12,3456", 12.3456], ["", Number.NaN], ["a few", Number.NaN],
  ["1.234,56", 1234.56], ["12.345.678", 12_345_678], ["1 234,5", 1234.5], ["1\u2019234.567", 1234.567], ["1.850", 1.85], ["1,850,5", Number.NaN],
  ["95,-", 95], ["1.250,\u2013", 1250], ["-", Number.NaN], ["\u22125", -5],
])("reads %j as %d", (text, number) => {
  expect(typedNumber(text)).toBe(number);
});

// A currency behind the number, or a euro sign anywhere, makes the dot in "1.200 €" one of
// thousands; "$1.250" has neither and keeps its decimals.
it.each<[string, number]>([
  ["$95", 95], ["1.250,- €", 1250], ["1.250,50 €", 1250.5], ["1.200 €", 1200], ["€ 1.200", 1200], ["$1.250", 1.25], ["1.20 €", 1.2], ["CHF 95.-", 95], ["-5 %", -5], ["-$5", -5], ["\u2212 5,50 €", -5.5], ["approx. 20 min", 20], [".5", 0.5], ["3 per 1M", Number.NaN], ["90 - 100", Number.NaN], ["free", Number.NaN],
  ["\u221245,00 €", -45], ["-$45.00", -45], ["12-", Number.NaN], ["$1.2 million", Number.NaN], ["15k", Number.NaN], ["15 kg", 15],
])("reads %j as an amount of %d", (text, amount) => {
  expect(typedAmount(text)).toBe(amount);
});
