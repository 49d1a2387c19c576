/** Characters that no text has: they stand for signs that are shown and mean nothing to the program. */
const covers: readonly (readonly [sign: string, cover: string])[] = [["<", "\u{FDD0}"], ["`", "\u{FDD1}"]];

export function cover(text: string): string {
  return covers.reduce((rest, [sign, stand]) => rest.replaceAll(sign, stand), text);
}

export function uncover(text: string): string {
  return covers.reduce((rest, [sign, stand]) => rest.replaceAll(stand, sign), text);
}
