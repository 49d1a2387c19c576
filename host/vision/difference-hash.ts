import type { GreyPicture } from "./decode-png.ts";

const columns = 9;
const rows = 8;

/** One bit for each of 64 fields: whether it is brighter than its right neighbour. */
export function differenceHash(picture: GreyPicture): string {
  let hash = 0n;
  for (let row = 0; row < rows; row += 1) {
    for (let column = 0; column < columns - 1; column += 1) {
      const isBrighter = brightness(picture, column, row) > brightness(picture, column + 1, row);
      hash = (hash << 1n) | (isBrighter ? 1n : 0n);
    }
  }
  return hash.toString(16).padStart(16, "0");
}

function brightness({ width, height, pixels }: GreyPicture, column: number, row: number): number {
  const [left, right] = span(width, columns, column);
  const [top, bottom] = span(height, rows, row);
  let sum = 0;
  for (let y = top; y < bottom; y += 1) {
    for (let x = left; x < right; x += 1) sum += pixels[y * width + x] ?? 0;
  }
  return sum / ((right - left) * (bottom - top));
}

/** A field of a picture that is smaller than the grid is still one pixel wide. */
function span(size: number, parts: number, part: number): [number, number] {
  const start = Math.floor((size * part) / parts);
  return [start, Math.max(start + 1, Math.floor((size * (part + 1)) / parts))];
}
