/** A number as people type it: "1,850" has thousands, "1,5" and "0,125" a decimal comma. NaN for any other text. The bots' apps get it by its own text. */
export function typedNumber(text: string): number {
  const inThousands = /^[+-]?[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$/;
  const typed = text.trim();
  if (!typed) return Number.NaN;
  return Number(inThousands.test(typed) ? typed.replaceAll(",", "") : typed.replace(",", "."));
}
