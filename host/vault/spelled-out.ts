import { base64Forms } from "./secret-forms.ts";

/** What is shorter may stand in any text. */
const fewest = 8;
/** Between its letters, a page that spells a text out puts at least this much more. "Summer 2024" is none. */
const isApart = 1.5;

/** Signs by which a page could tell a secret that was typed there to whoever reads it: backwards, letter by letter, or in numbers. */
export class SpelledOut {
  readonly #apart = new Set<string>();
  readonly #signs = new Set<string>();

  add(secret: string): void {
    const { letters } = lettersOf(secret);
    if (letters.length < fewest) return;
    this.#apart.add(letters);
    const codes = [10, 16].map((base) => [...Buffer.from(secret)].map((code) => code.toString(base)).join(""));
    for (const sign of [[...letters].toReversed().join(""), ...codes, ...base64Forms(secret).map((form) => lettersOf(form).letters)]) if (sign.length >= fewest) this.#signs.add(sign);
  }

  hideIn(text: string): string {
    if (this.#apart.size === 0 || text.length < fewest) return text;
    const { letters, places } = lettersOf(text);
    const found = [...this.#apart, ...this.#signs].flatMap((sign) => findAll(letters, sign).map((at) => ({ sign, start: places[at] ?? 0, end: (places[at + sign.length - 1] ?? 0) + 1 })));
    const told = found.filter(({ sign, start, end }) => this.#signs.has(sign) || end - start >= sign.length * isApart);
    let [hidden, done] = ["", 0];
    for (const { start, end } of told.toSorted((one, other) => one.start - other.start)) {
      if (start >= done) hidden += `${text.slice(done, start)}•••`;
      done = Math.max(done, end);
    }
    return hidden + text.slice(done);
  }
}

function findAll(letters: string, sign: string): number[] {
  const found: number[] = [];
  for (let at = letters.indexOf(sign); at >= 0; at = letters.indexOf(sign, at + sign.length)) found.push(at);
  return found;
}

/** Without what a page can put between them, and where each stood. */
function lettersOf(text: string): { letters: string; places: number[] } {
  const places: number[] = [];
  let letters = "";
  for (const { 0: letter, index } of text.matchAll(/[\p{L}\p{N}]/gu)) {
    letters += letter.toLowerCase().slice(0, letter.length);
    for (let unit = 0; unit < letter.length; unit += 1) places.push(index + unit);
  }
  return { letters, places };
}
