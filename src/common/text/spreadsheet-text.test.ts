/*
 * Writes one table for two locales: a decimal comma changes the separator and also the amount,
 * which then needs quotes of its own.
 */
import { expect, it } from "vitest";
import { amountText, spreadsheetText } from "./spreadsheet-text.ts";

it.each([["en-US", '\uFEFFTee,"4,50","a;b"\r\n12.05'], ["de-AT", '\uFEFFTee;"4,50";"a;b"\r\n"12,05"']])("writes a table for the spreadsheets of %s", (locale, text) => {
  expect(spreadsheetText([["Tee", "4,50", "a;b"], [amountText("12.05", locale)]], locale)).toBe(text);
});
