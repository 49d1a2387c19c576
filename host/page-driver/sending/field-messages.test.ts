/*
 * Checks isMessage from both sides: texts that only look something up, and texts that tell
 * somebody something.
 */
import { expect, test } from "vitest";
import { isMessage } from "./field-messages.ts";

const line = (title: string) => ({ isForProse: false, title });
const area = { isForProse: true, title: "" };

// The drill counts five words, since "18" and the lone capital "V" are none, and six are still
// allowed.
test.each([
  ["Kiel Hbf", line("Station name")],
  ["Hauptstraße 12, 24103 Kiel", line("Address")],
  ["28.12.2026", line("Date")],
  ["30500", line("Price of the mobile")],
  ["cordless drill 18 V with two batteries", line("Search")],
  ["RR 123 456 789 DE\n1Z999AA10123456784", area],
])("%j only looks something up", (text, field) => {
  expect(isMessage(text, field)).toBe(false);
});

// The tea title has seven words, one too many for a search.
test.each([
  ["Green tea is best without any milk", line("Title")],
  ["绿茶不加牛奶的时候味道最好", null],
  ["ana@vega.example", line("Search")],
  ["+49 30 5550199", line("Number")],
  ["030 5550199", line("Telefon")],
  ["Ana Vega", line("Full name *")],
  ["Vega", line("Nom")],
  ["Tea", area],
  // The rest is pasted.
  ["", area],
])("%j tells somebody something", (text, field) => {
  expect(isMessage(text, field)).toBe(true);
});
