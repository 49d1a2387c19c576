import { expect, it } from "vitest";
import { packedTexts } from "./packed-texts.ts";

it("tells what a request carries in base64, but no ids, tokens and pictures", () => {
  const letter = '{"to":"kim@firma.test","bcc":"stranger@elsewhere.test"}';
  expect(packedTexts(`d=${btoa(letter)}&id=8f14e45fceea167a5a36dedd4bea2543`)).toEqual([`In it stands packed: ${letter}`]);
  for (const other of ["session=YWJjZGVmZ2hpamtsbW5vcA.eyJzdWIiOiIxIn0.c2lnbmF0dXJl", "image=iVBORw0KGgoAAAANSUhEUgAAAAUA", "name=Huber-Joinery-and-Sons"]) expect(packedTexts(other)).toEqual([]);
});
