import { plainly } from "#common/text/plainly.ts";

/** The notes of a bot's memory, and those of them that are meant by their words or, where only one has them, by a part; none where nobody knows which. */
export function outdatedNotes(memory: string, outdated: string): { notes: readonly string[]; meant: readonly string[] } {
  const wordsOf = (note: string) => plainly(note.replace(/^(?:- )?(?:\[\d\d:\d\d\] )?/, "")).trim();
  const notes = memory.split(/\n(?=- |#)/);
  const alike = notes.filter((note) => note.startsWith("- ") && wordsOf(note).includes(wordsOf(outdated)));
  const same = alike.filter((note) => wordsOf(note) === wordsOf(outdated));
  return { notes, meant: same.length > 0 || alike.length !== 1 ? same : alike };
}
