/** The text's start. Never ends in half an emoji: model providers refuse whole requests for one. */
export function firstCharacters(text: string, length: number): string {
  return charactersBetween(text, 0, length);
}

/** A piece of the text, without the half of an emoji that a cut leaves at either end. */
export function charactersBetween(text: string, start: number, end?: number): string {
  return text.slice(start, end).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, "");
}
