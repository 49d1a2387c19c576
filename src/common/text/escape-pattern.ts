/** A text as the part of a pattern that finds exactly this text. */
export function escapePattern(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
}

/** The same for a name, of which haste and recognisers leave out accents and hyphens: "Zoe", "Jean Marc". */
export function namePattern(name: string): string {
  const plain = (letter: string) => `[${letter}${letter.normalize("NFD").charAt(0)}]`;
  return escapePattern(name.normalize("NFC")).replace(/[à-öø-ſ]/gi, plain).replace(/[\s-]+/g, "[\\s-]+");
}
