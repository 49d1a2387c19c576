export const ringStroke = 6;

/** A ring within a square: `offset` is how much of its length stays open. */
export function ringOf(size: number, percent: number | undefined) {
  const radius = (size - 2 * ringStroke) / 2;
  const length = 2 * Math.PI * radius;
  const shown = Number.isFinite(percent) ? Math.min(100, Math.max(0, percent ?? 0)) : 0;
  return { radius, length, offset: length - (length * shown) / 100, shown };
}
