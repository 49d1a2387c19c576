import { csvCell } from "./csv-cell.ts";

/**
 * A table as a file that the owner opens by a double click. Where amounts have a comma, spreadsheets want semicolons between the cells, or a whole row
 * stands in the first one. By the sign at the beginning, they know letters beyond English.
 */
export function spreadsheetText(rows: readonly (readonly string[])[], locale?: string): string {
  const separator = hasDecimalComma(locale) ? ";" : ",";
  return `\uFEFF${rows.map((cells) => cells.map(csvCell).join(separator)).join("\r\n")}`;
}

/** An amount as services write it: to some spreadsheets, "12.05" is a day in May. */
export function amountText(amount: string, locale?: string): string {
  return hasDecimalComma(locale) && /^-?\d+\.\d+$/.test(amount) ? amount.replace(".", ",") : amount;
}

export function hasDecimalComma(locale?: string): boolean {
  return (0.5).toLocaleString(locale).includes(",");
}
