/** A figure such as "-12 %", "+5" or "-$3.50" is none. */
const formula = /^(?:[=@\t\r]|-(?!\s?\p{Sc}?\s?[\d.,\s]*(?:%|\p{Sc})?$)|\+(?!\p{Sc}?[\d.,]{1,6}\s?(?:%|\p{Sc})?$))/u;

/** A cell of a table as text. Spreadsheets take none for a formula, whoever wrote it. */
export function csvCell(text: string): string {
  const plain = formula.test(text) ? `'${text}` : text;
  return /[",\n\r]/.test(plain) ? `"${plain.replaceAll('"', '""')}"` : plain;
}
