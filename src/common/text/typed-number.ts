/**
 * A number as people type it: "1,850", "1.234,56" and "1 234,56" have thousands, "1,5" and "0,125" a decimal comma, "95,-" no cents. NaN for any
 * other text. The bots' apps get it by its own text.
 */
export function typedNumber(text: string): number {
  const typed = text.trim().replace(/(?<=\d[.,])[-\u2013\u2014]+$/, "00");
  if (!typed) return Number.NaN;
  const [, mark = ""] = /^[+-]?[1-9]\d{0,2}([.,\s'\u2019])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d+)?$/.exec(typed) ?? [];
  const isPlain = !Number.isNaN(Number(typed));
  return Number(isPlain ? typed : typed.replaceAll(mark, "").replace(",", "."));
}

/** The same in a field for an amount, where people add what it is an amount of: "$95", "1.250,50 €", "20 min". NaN also for several numbers. */
export function typedAmount(text: string): number {
  const [, amount = ""] = /^[^\d+-]*?([+-]?[.,]?\d[\d.,'\u2019\s]*(?:(?<=[.,])[-\u2013\u2014]+)?)\D*$/.exec(text) ?? [];
  return typedNumber(amount);
}
