/** Letters that are no other letter with a mark. */
const spelled: Readonly<Record<string, string>> = { ß: "ss", ł: "l", ø: "o", ı: "i", đ: "d", æ: "ae", œ: "oe", "'": "", "’": "" };

/** A text in small letters as most addresses write it, without accents. Those of German are written in two ways: "ae" counts as "a". */
export function asSpelledInAddress(text: string): string {
  return text.normalize("NFKD").replace(/\p{Mn}/gu, "").replace(/[ßłøıđæœ]/g, (letter) => spelled[letter] ?? letter).replace(/(?<=[aou])e/g, "");
}
