/*
 * Checks that plain and packed text come back whole, and that other bytes give null and a
 * description.
 */
import { deflateSync, gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { describeBytes, textIn } from "./text-in-bytes.ts";

const order = '{"pay":"Müller, 90 €"}';

test("what is sent as bytes is told as far as it is text", () => {
  for (const bytes of [Buffer.from(order), gzipSync(order), deflateSync(order)]) expect(textIn(bytes)).toBe(order);
  // 2 + 6 + 2 + 7 bytes make the 17 below, as ü takes two. No UTF-8 character begins with 0x82, so
  // the whole is no text.
  const packedInOwnWay = Buffer.concat([Buffer.from([0x82, 0xa6]), Buffer.from("delete"), Buffer.from([0xc3, 0xa4]), Buffer.from("Müller")]);
  for (const bytes of [packedInOwnWay, Buffer.from([8, 9, 0]), gzipSync(order).subarray(0, 12)]) expect(textIn(bytes)).toBeNull();
  expect(describeBytes(packedInOwnWay)).toMatch(/^\(17 bytes, of which only this can be read\) delete.*Müller$/);
  expect(describeBytes(Buffer.from([8, 9, 0]))).toBe("(3 bytes that nobody can read)");
});
