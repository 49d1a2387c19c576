import { expect, it } from "vitest";
import { namesFile } from "./names-file.ts";

it.each([
  ["What did the lease say about pets?", "Lease_Mill Lane.pdf", true],
  ["Take the two invoices together", "invoice 12.pdf", true],
  ["Put the logo at the top", "logo.png", true],
  ["Was kostet die Miete?", "Mietvertrag.pdf", false],
  ["What did we earn in 2026?", "Lease 2026.pdf", false],
  ["Schreib eine Mail für Bob", "Angebot für Ana.pdf", false],
  ["Make the image bigger", "image.png", false],
  ["Make a PDF of it", "lease.pdf", false],
])("%j names %j: %j", (text, name, isNamed) => expect(namesFile(text, name)).toBe(isNamed));
