import { plainly } from "#common/text/plainly.ts";

interface FoundNotes {
  notes: readonly string[];
  meant: readonly string[];
}

/** The notes of a bot's memory, and those of them that are meant by their words or, where only one has them, by a part; none where nobody knows which. */
export function outdatedNotes(memory: string, outdated: string): FoundNotes {
  const wordsOf = (note: string) => plainly(note.replace(/^(?:(?:[-*•]|\d+[.)]) )?(?:\[\d\d:\d\d\] )?/, "")).trim();
  const wanted = wordsOf(outdated);
  // A bot's may have several lines. Those of its owner are lines without any mark, and may follow one of the bot's.
  const ofBot = memory.split(/\n(?=- |#)/);
  const lines = memory.split(/\n(?=\S)/);
  const alike = lines.filter((line) => !line.startsWith("#") && wanted !== "" && wordsOf(line).includes(wanted));
  const ways: FoundNotes[] = [ofBot, lines].map((notes) => ({ notes, meant: notes.filter((note) => wanted !== "" && wordsOf(note) === wanted) }));
  return ways.find(({ meant }) => meant.length > 0) ?? { notes: lines, meant: alike.length === 1 ? alike : [] };
}
