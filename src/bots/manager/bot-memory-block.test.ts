/*
 * Checks that a long memory is cut to its beginning, its newest notes and the few older ones that
 * fit the wish, and that a huge wish does not slow this down.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { botMemoryBlock } from "./bot-memory-block.ts";
import { botRecordSchema } from "./bot-records.ts";

it("recalls of months of notes those that the owner's wish is about", () => {
  const notes = Array.from({ length: 300 }, (_, index) => `- [10:30] Client ${index} was told the price`);
  // Fits the wish too, but its more than 2500 characters exceed the 2000 allowed for recalled
  // notes, so the expected text goes straight to the note of 11:00.
  notes[50] = `- [10:50] All invoices to Ana: ${"tea, ".repeat(500)}`;
  notes[60] = "- [11:00] Ana's invoices go by mail, never by e-mail";
  const baker = botRecordSchema.parse({ id: "baker", name: "Baker", stateMarkdown: `# Baker\n${notes.join("\n")}` });
  const block = botMemoryBlock(baker, "please send the invoice to ana, and tell the client");
  expect(block).toContain("but for these:]\n- [11:00] Ana's invoices go by mail, never by e-mail\n...");
  expect(block).toContain("Client 299 ");
  // The wish says "client" as well, yet a word found in nearly every note must not bring them all
  // back.
  expect(block).not.toContain("Client 61 ");
  expect(block.length).toBeLessThan(6300);
  const pastedText = Array.from({ length: 10_000 }, (_, index) => `word${index}`).join(" ");
  expect(isQuick(() => botMemoryBlock(baker, pastedText))).toBe(true);
});
