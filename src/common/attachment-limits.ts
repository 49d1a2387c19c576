/** What a model reads of a file, in characters: it pays for each of them. */
export const longestAttachedText = 65_000;
/** In seconds. Of a longer recording, only that is written down. */
export const heardPart = 60;

/** Else a model adds up half of a list, and takes that for its sum. */
export function cutNoteOf(fileText: string): string {
  return fileText.length >= longestAttachedText - 1 ? "\n(Only the beginning of the file stands here. It goes on.)" : "";
}
