/** The sign that stands with an amount, as in "£480" and "480 €"; "" where none does. */
export function currencyIn(text: string): string {
  return /\p{Sc}(?=\s?\d)|(?<=\d\s?)\p{Sc}/u.exec(text)?.[0] ?? "";
}
