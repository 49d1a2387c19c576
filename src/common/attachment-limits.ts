/** What a model reads of a file, in characters: it pays for each of them. */
export const longestAttachedText = 65_000;
/** In seconds. Of a longer recording, only that is written down. */
export const heardPart = 60;
