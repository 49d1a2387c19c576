/** The lines by which a page is found again in what a step has brought, and its parts in the page. */
export const readingStart = "[LIVE PAGE SNAPSHOT]:";
export const addressLabel = "CURRENT URL: ";
export const newsStart = "--- NEW IN THE PAGE TEXT SINCE THE LAST READING ---";
export const textStart = "--- VISIBLE PAGE TEXT ---";
/** In place of a text that the model has already. */
export const unchangedText = "[VISIBLE PAGE TEXT UNCHANGED ON SAME URL — SEE UPDATED INTERACTIVE [#ID] ELEMENTS & ALERTS ABOVE]";

/** Where the page begins in a step's result; -1 for none. */
export function findReading(result: string): number {
  return findLine(result, readingStart);
}

export function holdsReading(result: string): boolean {
  return findReading(result) !== -1;
}

/** Where the line stands; -1 for nowhere. */
export function findLine(text: string, line: string): number {
  return text.startsWith(`${line}\n`) ? 0 : text.indexOf(`\n${line}\n`) + 1 || -1;
}
