const words = /[^\s"'“”„«»<>()[\]{},;|]+/g;
const latin = /\p{Script=Latin}/u;
const alike = /[\p{Script=Cyrillic}\p{Script=Greek}]/gu;
const hidden = /[\u00ad\u200b\u200c\u200e\u200f\u202a-\u202e\u2060-\u2064\ufeff]/gu;
/** "kΩ" is a unit. */
const shortest = 4;

/** Words that aren't what they look like: with letters of another alphabet among Latin ones, or with signs that nobody sees. */
export function lookAlikesIn(text: string): string[] {
  const doubtful = (text.match(words) ?? []).flatMap((word) => {
    const signs = word.length >= shortest && latin.test(word) ? [...(word.match(alike) ?? []), ...(word.match(hidden) ?? [])] : [];
    const codes = signs.map((sign) => `U+${sign.codePointAt(0)?.toString(16).toUpperCase().padStart(4, "0")}`);
    return codes.length > 0 ? [`"${word.replace(hidden, "")}" isn't what it looks like: it holds ${[...new Set(codes)].join(", ")}, a sign of another alphabet or one that nobody sees.`] : [];
  });
  return [...new Set(doubtful)].slice(0, 5);
}
