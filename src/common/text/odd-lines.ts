/** Of many lines that are alike, those that aren't like the rest may be what nobody has thought of: "renew: weekly" among 400 notes. In their order. */
export function oddLines(lines: readonly string[], most: number): string[] {
  if (lines.length <= most) return [...lines];
  const shapes = lines.map((line) => line.replace(/\d+/g, "0").replace(/\p{L}+/gu, "a").replace(/(\S+)(?: \1)+/g, "$1"));
  const counts = new Map<string, number>();
  for (const shape of shapes) counts.set(shape, (counts.get(shape) ?? 0) + 1);
  const countOf = (place: number) => counts.get(shapes[place] ?? "") ?? 0;
  const odd = new Set(lines.map((_, place) => place).toSorted((one, other) => countOf(one) - countOf(other)).slice(0, most));
  return lines.filter((_, place) => odd.has(place));
}
