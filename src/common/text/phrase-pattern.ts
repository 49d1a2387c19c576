/**
 * Finds any of the phrases as whole words, in any case. A phrase may hold pattern syntax. Its blanks
 * stand for any white space; its apostrophes may be curly or missing.
 */
export function phrasePattern(...phrases: string[]): RegExp {
  const alternatives = phrases.map((phrase) => phrase.replaceAll("'", "['’]?").replaceAll(" ", "\\s+"));
  return new RegExp(`(?<!\\w)(?:${alternatives.join("|")})(?!\\w)`, "i");
}
