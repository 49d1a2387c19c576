/** The marks that hide a key, and the last characters that stay readable. */
const maskedKey = /(?:(?<!•)•{2,}|(?<!\.)\.{3,}|…{1,2}|(?<!\*)\*{3,})([\w-]{3,5})\b/g;
/** No real page shows more, and each is looked up in a long text. */
const mostKeys = 100;

/** The masked keys of a page, such as "••••a1b2", that the saved text doesn't hold. */
export function findMissingMaskedKeySuffixes(pageText: string, savedText: string): string[] {
  const saved = savedText.toLowerCase();
  const tokens = new Map<string, string>();
  for (const [token, written = ""] of pageText.matchAll(maskedKey)) {
    const ending = written.toLowerCase();
    if (!/^x+$/.test(ending) && !tokens.has(ending)) tokens.set(ending, token);
    if (tokens.size === mostKeys) break;
  }
  return [...tokens].filter(([ending]) => !isSaved(ending, saved)).map(([, token]) => token);
}

function isSaved(ending: string, saved: string): boolean {
  const bare = ending.replace(/^[-_]+/, "");
  return saved.includes(ending) || (bare.length >= 3 && saved.includes(bare));
}
