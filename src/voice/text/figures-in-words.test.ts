/*
 * Pins the exact wording for money, dates, times, telephone numbers and codes, in English first
 * and then for other languages. Several kinds share one sentence, so a replacement that runs too
 * early or matches too much spoils its neighbours.
 */
import { expect, it } from "vitest";
import { figuresInWords } from "./figures-in-words.ts";

it.each([
  ["It costs €1, €1,234.50 or $5-10.", "It costs 1 euro, 1,234 euros and 50 cents or 5 to 10 dollars."],
  ["US$1.2M, $50K, 3 million € and 2,000.00 €", "1.2 million dollars, 50 thousand dollars, 3 million euros and 2,000 euros"],
  ["A$20, $0.99, €12,50 and 1.250,50 €", "20 dollars, 99 cents, 12 euros and 50 cents and 1250 euros and 50 cents"],
  ["Due 2026-05-12, sent 05/12/2026 at 14:00 or 16:30, not 9:15 or 10:30 am", "Due May 12, 2026, sent 5 12 2026 at 2 PM or 4:30 PM, not 9:15 or 10:30 am"],
  ["Open 24/7, Mon to Fri 9–17, by the 5M line of No. 5", "Open 24 7, Mon to Fri 9 to 17, by the 5M line of number 5"],
  ["Call 1-800-123-4567, +49 170 1234567 or 0800/123456 about INV-2026-1042 in 5-10 days", "Call 1, 8 0 0, 1 2 3, 4 5 6 7, plus 4 9, 1 7 0, 1 2 3 4 5 6 7 or 0 8 0 0, 1 2 3 4 5 6 about INV-2026 1042 in 5-10 days"],
])("%j is read as %j", (text, read) => {
  expect(figuresInWords(text)).toBe(read);
});

// Without English, 1.5M is multiplied out to 1500000, the time stays as written, and the date
// becomes day, month and year in figures.
it("puts no English words into other languages", () => {
  const text = "Offen sind 1.250,50 € und 2.000 €, fällig am 2026-05-12 um 14:00, von 1.5M €.";
  expect(figuresInWords(text, false)).toBe("Offen sind 1250 euro 50 und 2000 euro, fällig am 12 5 2026 um 14:00, von 1500000 euro.");
});
