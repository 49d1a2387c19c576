/** "2026-12-31" for "31.12.2026", as most of Europe writes a day. */
export function withIsoDays(text: string): string {
  return text.replace(/(?<![\d.])(\d{1,2})\.\s?(\d{1,2})\.\s?(\d{4})(?![\d.]*\d)/g, (_, day: string, month: string, year: string) => `${year}-${month.padStart(2, "0")}-${day.padStart(2, "0")}`);
}
