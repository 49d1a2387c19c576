/**
 * Finds any of the phrases as whole words, in any case. A phrase may hold pattern syntax. Its blanks
 * stand for any white space, " ?" also for none; its apostrophes may be curly or missing.
 */
export function phrasePattern(...phrases: string[]): RegExp {
  return new RegExp(phraseSource(...phrases), "i");
}

/** The same as a part of a longer pattern. */
export function phraseSource(...phrases: string[]): string {
  const alternatives = phrases.map((phrase) => {
    return phrase.replaceAll("'", "['’]?").replaceAll(/ (\??)/g, (_blank, mayBeMissing) => (mayBeMissing ? "\\s*" : "\\s+"));
  });
  return `(?<!\\w)(?:${alternatives.join("|")})(?!\\w)`;
}
