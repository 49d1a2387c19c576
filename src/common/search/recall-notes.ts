import { tokenizeForSearch } from "./search-terms.ts";

/** Notes that share a word which most of them have say nothing of the task. */
const mostOfAWord = 8;

/** The notes that have to do with a wish, in their order, as far as there is room for them. */
export function recallNotes(wish: string, notes: readonly string[], mostCharacters: number): string[] {
  const wanted = new Set(tokenizeForSearch(wish).filter((word) => word.length > 2));
  const shared = notes.map((note) => [...new Set(tokenizeForSearch(note))].filter((word) => wanted.has(word)));
  const notesWith = new Map<string, number>();
  for (const word of shared.flat()) notesWith.set(word, (notesWith.get(word) ?? 0) + 1);
  const ranked = notes.map((note, at) => ({ note, at, times: (shared[at] ?? []).filter((word) => (notesWith.get(word) ?? 0) <= mostOfAWord).length }))
    .filter(({ times }) => times > 0).sort((one, other) => other.times - one.times);
  let left = mostCharacters;
  const best = ranked.filter(({ note: { length } }) => length <= left && (left -= length) >= 0);
  return best.sort((one, other) => one.at - other.at).map(({ note }) => note);
}
