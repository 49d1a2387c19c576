/*
 * Checks the layout of a list by its exact text, and that of a longer object by one of its lines
 * and by parsing it back.
 */
import { expect, it } from "vitest";
import { recordsByLine } from "./records-by-line.ts";

it("keeps each record together, however many there are, and loses nothing", () => {
  const items = [{ sku: "OO-1", name: "Oolong" }, { sku: "AS-1", name: "Assam", tags: ["black", "strong"] }];
  expect(recordsByLine(items)).toBe('[\n{"sku":"OO-1","name":"Oolong"},\n{"sku":"AS-1","name":"Assam","tags":["black","strong"]}\n]');
  // The note alone is longer than 180 characters, so the object is broken up field by field.
  const answer = { next: null, total: 2, note: `"${"x".repeat(300)}"\n`, items: [...items, "AS-2", []], gap: undefined };
  expect(recordsByLine(answer).split("\n")).toContain('{"sku":"OO-1","name":"Oolong"},');
  expect(JSON.parse(recordsByLine(answer))).toEqual({ ...answer, gap: undefined });
});
