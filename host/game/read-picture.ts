export interface Picture {
  width: number;
  height: number;
  /** Four bytes a point: red, green, blue, and one that says nothing. */
  points: Uint8Array;
}

export interface Bar {
  left: number;
  row: number;
  filled: number;
  /** With its empty part. */
  full: number;
}

type Colour = readonly [red: number, green: number, blue: number];

const smallestShareOfWidth = 0.12;
/** Between two looks, a bar stays where it is. */
const driftPoints = 4;

/**
 * The boss's health: the widest red bar in the upper third. The bar seen before tells how wide it was when it was full,
 * and lets a nearly empty one still count.
 */
export function findBossBar(picture: Picture, before: Bar | null): Bar | null {
  const { width, height } = picture;
  let widest = { left: 0, row: 0, filled: 0 };
  for (let row = 0; row < height / 3; row += 2) {
    const run = widestRedRun(picture, row);
    if (run.filled > widest.filled) widest = { ...run, row };
  }
  if (widest.filled >= width * smallestShareOfWidth && !isSameBar(widest, before)) return { ...widest, full: widest.filled + emptyPart(picture, widest) };
  if (!before) return null;
  const filled = redFrom(picture, before.left, before.row);
  return filled > 0 ? { ...before, filled, full: Math.max(before.full, filled) } : null;
}

function isSameBar({ left, row }: { left: number; row: number }, before: Bar | null): boolean {
  return before !== null && Math.abs(left - before.left) <= driftPoints && Math.abs(row - before.row) <= driftPoints;
}

function widestRedRun(picture: Picture, row: number): { left: number; filled: number } {
  let widest = { left: 0, filled: 0 };
  for (let left = 0; left < picture.width; left++) {
    const filled = redFrom(picture, left, row);
    if (filled > widest.filled) widest = { left, filled };
    left += filled;
  }
  return widest;
}

function redFrom(picture: Picture, left: number, row: number): number {
  let end = left;
  while (end < picture.width && isRed(colourAt(picture, end, row))) end++;
  return end - left;
}

/** What follows the red in one colour, as far as another colour lies above it. */
function emptyPart(picture: Picture, { left, row, filled }: { left: number; row: number; filled: number }): number {
  let top = row;
  while (top > 0 && isRed(colourAt(picture, left + 2, top))) top--;
  const above = Math.max(0, top - 4);
  const begin = left + filled + 2;
  if (begin >= picture.width) return 0;
  const empty = colourAt(picture, begin, row);
  let end = begin;
  while (end < picture.width && isNear(colourAt(picture, end, row), empty) && !isNear(colourAt(picture, end, above), empty)) end++;
  return end > begin ? end - left - filled : 0;
}

const hazards: readonly { type: string; isOf(colour: Colour): boolean }[] = [
  { type: "fire", isOf: ([red, green, blue]) => red > 200 && green > 70 && green < 190 && blue < 90 },
  { type: "poison", isOf: ([red, green, blue]) => green > 170 && red < 130 && blue < 110 },
];
const hazardShare = 0.15;
const grid = 8;

/** Ground around the player, who stands in the middle, that glows in one of the colours of danger. */
export function findHazard(picture: Picture): { hazardType: string; safeDodgeDirection: string } | null {
  const { width, height } = picture;
  for (const { type, isOf } of hazards) {
    const corners = { topLeft: 0, topRight: 0, bottomLeft: 0, bottomRight: 0 };
    let looks = 0;
    let hits = 0;
    for (let row = Math.round(height * 0.25); row < height * 0.85; row += grid) {
      for (let column = Math.round(width * 0.25); column < width * 0.75; column += grid) {
        looks++;
        if (!isOf(colourAt(picture, column, row))) continue;
        hits++;
        corners[`${row < height * 0.55 ? "top" : "bottom"}${column < width / 2 ? "Left" : "Right"}`]++;
      }
    }
    if (looks === 0 || hits / looks < hazardShare) continue;
    const [safest = "topRight"] = Object.entries(corners).sort(([, one], [, other]) => one - other).map(([corner]) => corner);
    return { hazardType: type, safeDodgeDirection: safest };
  }
  return null;
}

function colourAt({ width, points }: Picture, column: number, row: number): Colour {
  const at = (row * width + column) * 4;
  return [points[at] ?? 0, points[at + 1] ?? 0, points[at + 2] ?? 0];
}

function isRed([red, green, blue]: Colour): boolean {
  return red > 100 && red > green * 2 && red > blue * 2;
}

function isNear(one: Colour, other: Colour): boolean {
  return one.every((part, index) => Math.abs(part - (other[index] ?? 0)) < 16);
}
