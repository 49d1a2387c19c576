/**
 * Finds any of the phrases as whole words, in any case. A phrase may hold pattern syntax. Its blanks
 * stand for any white space, " ?" also for none; its apostrophes may be curly or missing.
 */
export function phrasePattern(...phrases: string[]): RegExp {
  const alternatives = phrases.map((phrase) => {
    return phrase.replaceAll("'", "['’]?").replaceAll(/ (\??)/g, (_blank, mayBeMissing) => (mayBeMissing ? "\\s*" : "\\s+"));
  });
  return new RegExp(`(?<!\\w)(?:${alternatives.join("|")})(?!\\w)`, "i");
}
