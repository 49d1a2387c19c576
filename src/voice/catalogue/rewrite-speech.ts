const vocalTag = /(<[^>]+>)/;

/** Changes the words and leaves the tags between them as they are. */
export function rewriteWords(text: string, rewrite: (piece: string) => string): string {
  return text.split(vocalTag).map((piece, index) => (index % 2 === 0 ? rewrite(piece) : piece)).join("");
}

/** A capital first letter in the place of a capital. */
export function inCaseOf(found: string, replacement: string): string {
  return /^[A-Z]/.test(found) ? replacement.charAt(0).toUpperCase() + replacement.slice(1) : replacement;
}
