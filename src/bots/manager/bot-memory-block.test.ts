import { expect, it } from "vitest";
import { botMemoryBlock } from "./bot-memory-block.ts";
import { botRecordSchema } from "./bot-records.ts";

it("recalls of months of notes those that the owner's wish is about", () => {
  const notes = Array.from({ length: 300 }, (_, index) => `- [10:30] Client ${index} was told the price`);
  notes[60] = "- [11:00] Ana's invoices go by mail, never by e-mail";
  const baker = botRecordSchema.parse({ id: "baker", name: "Baker", stateMarkdown: `# Baker\n${notes.join("\n")}` });
  const block = botMemoryBlock(baker, "please send the invoice to ana, and tell the client");
  expect(block).toContain("but for these:]\n- [11:00] Ana's invoices go by mail, never by e-mail\n...");
  expect(block).toContain("Client 299 ");
  expect(block).not.toContain("Client 61 ");
  expect(block.length).toBeLessThan(6300);
});
