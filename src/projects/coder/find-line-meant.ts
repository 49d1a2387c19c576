import { tokenizeForSearch } from "#common/search/search-terms.ts";
import { fetchCodeRange, fetchFileOutline } from "./coder-shell.ts";

const allLines = 1_000_000;
const newWord = /(?<=[\p{Ll}\d])(?=\p{Lu})/gu;

/** The line of a file that a task is about, by the words that both have; undefined where they share none. */
export async function findLineMeant(filePath: string, task: string, cwd?: string): Promise<number | undefined> {
  const [range, outline] = await Promise.all([fetchCodeRange(filePath, 1, allLines, cwd), fetchFileOutline(filePath, cwd)]);
  const wanted = new Set(wordsOf(task));
  const shared = (range.ok ? range.content.split("\n") : []).map((line) => [...new Set(wordsOf(line))].filter((word) => wanted.has(word)));
  const linesWith = new Map<string, number>();
  for (const word of shared.flat()) linesWith.set(word, (linesWith.get(word) ?? 0) + 1);
  // A function is changed where it stands, and not where it is called.
  const beginnings = new Set(outline.ok ? outline.symbols.map(({ startLine }) => startLine) : []);
  const scores = shared.map((words, index) => (beginnings.has(index + 1) ? 2 : 1) * words.reduce((sum, word) => sum + 1 / (linesWith.get(word) ?? 1), 0));
  const best = scores.reduce((most, score) => Math.max(most, score), 0);
  return best > 0 ? scores.indexOf(best) + 1 : undefined;
}

/** Also those within a name such as "totalWithTax". */
function wordsOf(text: string): string[] {
  return tokenizeForSearch(text.replace(newWord, " "));
}
