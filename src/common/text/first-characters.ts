/** The text's start. Never ends in half an emoji: model providers refuse whole requests for one. */
export function firstCharacters(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, "");
}
