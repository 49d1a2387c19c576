/*
 * Turns a PNG file into one grey byte a pixel. decodePng checks the header, has imageData join the
 * compressed chunks, inflates them, and lets unfilter restore the channel bytes before toGrey
 * weighs them. Errors thrown on the way, as by a file that is cut short, end as null too.
 */
import { inflateSync } from "node:zlib";

export interface GreyPicture {
  width: number;
  height: number;
  /** One byte a pixel, row by row. */
  pixels: Uint8Array;
}

/** Far above any screen, and small enough to unpack at once. */
const mostPixels = 64_000_000;
/**
 * Colour type 2 is RGB, 6 is RGB with alpha; others, such as palettes, find no entry and are
 * refused.
 */
const channelsByColorType: Partial<Record<number, number>> = { 2: 3, 6: 4 };

/** Reads what browsers write: eight bits a channel, in colour, not interlaced. Null for anything else. */
export function decodePng(file: Buffer): GreyPicture | null {
  try {
    const width = file.readUInt32BE(16);
    const height = file.readUInt32BE(20);
    const channels = channelsByColorType[file[25] ?? 0];
    const isReadable = file.toString("latin1", 12, 16) === "IHDR" && file[24] === 8 && file[28] === 0;
    if (!isReadable || !channels || width * height === 0 || width * height > mostPixels) return null;
    const rowLength = width * channels;
    // Each row has a filter byte in front: 10 RGBA pixels by 5 rows make (40 + 1) * 5 = 205 bytes.
    // Inflating more than that throws.
    const data = inflateSync(imageData(file), { maxOutputLength: (rowLength + 1) * height });
    if (data.length !== (rowLength + 1) * height) return null;
    return { width, height, pixels: toGrey(unfilter(data, rowLength, channels), width * height, channels) };
  } catch {
    return null;
  }
}

function imageData(file: Buffer): Buffer {
  const parts: Buffer[] = [];
  for (let at = 8; at + 8 <= file.length; ) {
    const length = file.readUInt32BE(at);
    if (file.toString("latin1", at + 4, at + 8) === "IDAT") parts.push(file.subarray(at + 8, at + 8 + length));
    // Beside its data, a chunk has 4 bytes each for length, name and checksum; the checksum isn't
    // compared.
    at += length + 12;
  }
  return Buffer.concat(parts);
}

/** Each row begins with the way in which its bytes are given as differences to their neighbours. */
function unfilter(data: Buffer, rowLength: number, channels: number): Uint8Array {
  const bytes = new Uint8Array((data.length / (rowLength + 1)) * rowLength);
  for (let row = 0; row * rowLength < bytes.length; row += 1) {
    const filter = data[row * (rowLength + 1)];
    for (let index = 0; index < rowLength; index += 1) {
      const at = row * rowLength + index;
      const left = index >= channels ? (bytes[at - channels] ?? 0) : 0;
      const above = row > 0 ? (bytes[at - rowLength] ?? 0) : 0;
      const corner = row > 0 && index >= channels ? (bytes[at - rowLength - channels] ?? 0) : 0;
      // `row + 1` skips the filter bytes up to this row. The sum wraps at 256 on storing, as the
      // format wants: 200 + 100 becomes 44.
      bytes[at] = (data[at + row + 1] ?? 0) + expected(filter, left, above, corner);
    }
  }
  return bytes;
}

function expected(filter: number | undefined, left: number, above: number, corner: number): number {
  if (filter === 1) return left;
  if (filter === 2) return above;
  if (filter === 3) return (left + above) >> 1;
  if (filter !== 4) return 0;
  // With left 10, above 20 and corner 15 the estimate is 15, so the corner is nearest. On a tie
  // the order left, above, corner is part of the format.
  const [toLeft, toAbove, toCorner] = [left, above, corner].map((value) => Math.abs(left + above - corner - value)) as [number, number, number];
  if (toLeft <= toAbove && toLeft <= toCorner) return left;
  return toAbove <= toCorner ? above : corner;
}

function toGrey(bytes: Uint8Array, count: number, channels: number): Uint8Array {
  return Uint8Array.from({ length: count }, (_, pixel) => {
    const at = pixel * channels;
    // The weights add up to 1000, so white stays 255; pure red gives 76.245, stored as 76. Alpha
    // is ignored.
    return ((bytes[at] ?? 0) * 299 + (bytes[at + 1] ?? 0) * 587 + (bytes[at + 2] ?? 0) * 114) / 1000;
  });
}
