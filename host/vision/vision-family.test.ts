/*
 * Checks the picture hash through the family's public operation, on small PNG files built in
 * memory from a brightness function. Each case gives a shade for every pixel and the expected hex
 * text, so the decoder and the hash are tested together. Rows take turns with filters 0, 1 and 2,
 * which makes the decoder undo each of them.
 */
import { deflateSync } from "node:zlib";
import { expect, it } from "vitest";
import { visionFamily } from "./vision-family.ts";

type Shade = (x: number, y: number) => number;

/** A PNG picture, each row written with the filter that its number gives. */
function png(shade: Shade, width = 90, height = 80): string {
  const row = (y: number) => Array.from({ length: width }, (_, x) => [shade(x, y), shade(x, y), shade(x, y)]).flat();
  const rows = Array.from({ length: height }, (_, y) => {
    const [filter, bytes, above] = [y % 3, row(y), y > 0 ? row(y - 1) : []];
    // Filter 1 subtracts the same channel of the pixel to the left, three bytes back, and filter 2
    // the byte above. Outside the picture both count as 0.
    const before = (index: number) => (filter === 1 ? bytes[index - 3] : filter === 2 ? above[index] : 0) ?? 0;
    return [filter, ...bytes.map((byte, index) => (byte - before(index)) & 255)];
  });
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2, 0, 0, 0], 8);
  const chunk = (name: string, data: Buffer) => {
    const length = Buffer.alloc(4);
    length.writeUInt32BE(data.length);
    // The checksum stays zero, as does the file signature below, so the decoder has to accept
    // both.
    return Buffer.concat([length, Buffer.from(name), data, Buffer.alloc(4)]);
  };
  return Buffer.concat([Buffer.alloc(8), chunk("IHDR", header), chunk("IDAT", deflateSync(Buffer.from(rows.flat())))]).toString("base64");
}

// Shades stay within a byte: at width 90 the darkest is 255 - 178 = 77. Row 40 of 80 is the grid's
// middle, hence 32 set bits and then 32 clear ones.
it.each<[string, string, string]>([
  ["brighter to the left", png((x) => 255 - x * 2), "ffffffffffffffff"],
  ["brighter to the right, as a data address", `data:image/png;base64,${png((x) => x * 2)}`, "0000000000000000"],
  ["the same in another size", png((x) => 255 - x, 180, 40), "ffffffffffffffff"],
  ["brighter to the left in its upper half", png((x, y) => (y < 40 ? 255 - x * 2 : x * 2)), "ffffffff00000000"],
  ["no picture", "aGVsbG8=", ""],
])("the print of a picture: %s", async (_, picture, print) => {
  expect(await visionFamily().computePerceptualDhash(picture)).toBe(print);
});
