/*
 * Decodes bytes of several charsets, some of them damaged, and compares the text.
 */
import { expect, it } from "vitest";
import { decodeText } from "./decode-text.ts";

// The cut "€" is held back because isBeginning makes the decoder stream. The log stays UTF-8,
// since its two good letters outnumber the one broken. "x-none" falls back to strict UTF-8, then
// to Windows' letters.
it.each([
  ["UTF-8", Buffer.from("Müller 5 €"), {}, "Müller 5 €"],
  ["an older Windows program", Buffer.from("M\xfcller 5 \x80", "latin1"), {}, "Müller 5 €"],
  ["a spreadsheet's Unicode text", Buffer.from("\ufeffMüller 5 €", "utf16le"), {}, "Müller 5 €"],
  ["a file that is cut within a letter", Buffer.from("Müller 5 €").subarray(0, -1), { isBeginning: true }, "Müller 5 "],
  ["a log with a broken letter", Buffer.concat([Buffer.from("Müller, Löwe "), Buffer.from([0xff]), Buffer.from("!")]), {}, "Müller, Löwe \uFFFD!"],
  ["an unknown charset", Buffer.from("M\xfcller", "latin1"), { charset: "x-none" }, "Müller"],
])("reads the text of %s", (_, bytes, source, text) => {
  expect(decodeText(bytes, source)).toBe(text);
});
