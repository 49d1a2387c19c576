import { saysWord } from "../text/word-forms.ts";
import { wordsIn } from "../text/words-in.ts";

/** Notes that share a word which most of them have say nothing of the task. */
const mostOfAWord = 8;

/** The notes that have to do with a wish, in their order, as far as there is room for them. */
export function recallNotes(wish: string, notes: readonly string[], mostCharacters: number): string[] {
  const words = [...new Set(wordsIn(wish))].filter((word) => word.length > 2);
  const finds = words.map((word) => notes.filter((note) => saysWord(note, word))).filter(({ length }) => length <= mostOfAWord);
  const timesFound = (note: string) => finds.filter((found) => found.includes(note)).length;
  let left = mostCharacters;
  const best = notes.filter(timesFound).sort((one, other) => timesFound(other) - timesFound(one)).filter((note) => (left -= note.length) >= 0);
  return notes.filter((note) => best.includes(note));
}
