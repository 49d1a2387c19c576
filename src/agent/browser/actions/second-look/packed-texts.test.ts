/*
 * Checks which base64 runs in a request body are unpacked into readable text, and which are passed
 * over in silence.
 */
import { expect, it } from "vitest";
import { packedTexts } from "./packed-texts.ts";

it("tells what a request carries in base64, but no ids, tokens and pictures", () => {
  const letter = '{"to":"kim@firma.test","bcc":"stranger@elsewhere.test"}';
  expect(packedTexts(`d=${btoa(letter)}&id=8f14e45fceea167a5a36dedd4bea2543`)).toEqual([`In it stands packed: ${letter}`]);
  const mail = btoa("-  account: LT01 1111\n+  account: LT99 7777\n".repeat(4));
  // The text is broken every 76 signs. Exactly one entry may come back, so the lines must be
  // joined before they are decoded.
  expect(packedTexts(`header.eml: Content-Transfer-Encoding: base64\n\n${mail.replace(/.{76}/g, "$&\n")}\n`)).toEqual([expect.stringContaining("+  account: LT99 7777")]);
  for (const other of ["session=YWJjZGVmZ2hpamtsbW5vcA.eyJzdWIiOiIxIn0.c2lnbmF0dXJl", "image=iVBORw0KGgoAAAANSUhEUgAAAAUA", "name=Huber-Joinery-and-Sons"]) expect(packedTexts(other)).toEqual([]);
});
