import { plainName } from "./plainly.ts";

/** Fewer letters also meet by chance where two words are joined. */
const longWord = 5;

/** Whether a text holds all that is looked for, in any order, with or without accents and apostrophes, and also where one of them writes two words as one. */
export function holdsWords(text: string, wanted: string): boolean {
  const plain = plainName(text);
  const joined = plain.replace(/[^\p{L}\p{N}]/gu, "");
  return plainName(wanted).split(/\s+/).every((word) => plain.includes(word) || (word.length >= longWord && joined.includes(word)));
}
