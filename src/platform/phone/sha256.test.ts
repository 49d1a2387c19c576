/*
 * Compares both functions with Node's own crypto.
 */
import { createHash, createHmac } from "node:crypto";
import { expect, it } from "vitest";
import { hmacSha256, sha256 } from "./sha256.ts";

// With 9 bytes of padding, 55 just fill one block and 56 need two; 1000 makes the key longer than
// a block.
it.each([0, 3, 55, 56, 64, 1000])("says of %s bytes what every other program says", (length) => {
  const bytes = Uint8Array.from({ length }, (_, index) => (index * 37) % 256);
  const hex = (some: Uint8Array) => Buffer.from(some).toString("hex");
  expect(hex(sha256(bytes))).toBe(createHash("sha256").update(bytes).digest("hex"));
  expect(hex(hmacSha256(bytes, bytes))).toBe(createHmac("sha256", bytes).update(bytes).digest("hex"));
});
