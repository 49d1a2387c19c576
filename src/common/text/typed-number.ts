/**
 * A number as people type it: "1,850", "1.234,56" and "1 234,56" have thousands, "1,5" and "0,125" a decimal comma, "95,-" no cents. NaN for any
 * other text. The bots' apps get it by its own text.
 */
export function typedNumber(text: string): number {
  const typed = text.trim().replace(/^\u2212/, "-").replace(/(?<=\d[.,])[-\u2013\u2014]+$/, "00");
  if (!typed) return Number.NaN;
  const [, mark = ""] = /^[+-]?[1-9]\d{0,2}([.,\s'\u2019])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d+)?$/.exec(typed) ?? [];
  const isPlain = !Number.isNaN(Number(typed));
  return Number(isPlain ? typed : typed.replaceAll(mark, "").replace(",", "."));
}

/** The same where money may be meant: "$9.50", "-5 €". NaN where a text says any more, as "12b" and "20 min" do. */
export function typedPrice(text: string): number {
  return typedNumber(withoutThousandsDot(text, text.replace(/[\p{Sc}\s]/gu, "")));
}

/** The same in a field for an amount, where people add what it is an amount of: "$95", "1.250,50 €", "20 min". NaN also for several numbers. */
export function typedAmount(text: string): number {
  return typedNumber(withoutThousandsDot(text, numberWithin(text)));
}

/** "1.200 €" has no cents: whoever writes the currency behind, or euros, has a comma for those. The bots' apps get it by its own text, too. */
export function withoutThousandsDot(text: string, digits: string): string {
  return /€|\d\s?\p{Sc}/u.test(text) ? digits.trim().replace(/^(-?[1-9]\d{0,2})\.(\d{3})$/, "$1$2") : digits;
}

/** "" where none stands there or several, and where "k" or "million" makes another one of it. The bots' apps get it by its own text, too. */
export function numberWithin(text: string): string {
  const amount = /^[^\d+\u2212\u2013\u2014-]*?([+\u2013-]|\u2212\s?|)\p{Sc}?([.,]?\d[\d.,'\u2019\s]*(?:(?<=[.,])[-\u2013\u2014]+)?)(?!\s?(?:[-\u2212]|(?:k|thousand|mio|million|bn|billion)(?!\p{L})))\D*$/iu;
  const [, sign = "", digits = ""] = amount.exec(text) ?? [];
  return `${sign && sign !== "+" ? "-" : ""}${digits}`;
}
