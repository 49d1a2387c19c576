/** A figure such as "-12 %", "+5", "-$3.50" or "-900 EUR" is none, nor is "+49 30 123456", in which nothing stands between the numbers. */
const formula = /^(?:[=@\t\r]|-(?!\s?\p{Sc}?\s?[\d.,\s]*(?:%|\p{Sc}|(?<=\d\s?)[A-Z]{3})?$)|\+(?!\p{Sc}?[\d.,]{1,6}\s?(?:%|\p{Sc})?$|\d{1,3} [\d ()]+$))/u;

/** What a spreadsheet would calculate it shows as it stands, whoever wrote it. */
export function notFormula(text: string): string {
  return formula.test(text) ? `'${text}` : text;
}

export function csvCell(text: string): string {
  const plain = notFormula(text);
  return /[",;\n\r]/.test(plain) ? `"${plain.replaceAll('"', '""')}"` : plain;
}
