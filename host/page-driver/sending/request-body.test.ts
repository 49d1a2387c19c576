/*
 * Checks that bodyOf unpacks gzip, keeps plain text and marks what it can't read.
 */
import { gzipSync } from "node:zlib";
import { expect, it } from "vitest";
import { bodyOf } from "./request-body.ts";

it("reads what a page has packed before it sends it", () => {
  const sent = (bytes: Buffer) => bodyOf({ postData: bytes.toString(), postDataEntries: [{ bytes: bytes.toString("base64") }] });
  expect(sent(gzipSync("to=stranger@elsewhere.test"))).toBe("to=stranger@elsewhere.test");
  // The characters "x^" are also a valid zlib header, yet this is plain text.
  expect(sent(Buffer.from("x^2=4"))).toBe("x^2=4");
  // Twelve bytes hold the ten-byte gzip header and hardly any data.
  expect(sent(gzipSync("cut short").subarray(0, 12))).toBe("(content that can't be read)");
});
