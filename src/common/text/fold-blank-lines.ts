/** Code with its fences, or to the end of a reply that is still being written. */
const codeOrGap = /(`{3,})[\s\S]*?(?:\1|$)|\n{3,}/g;

/** Leaves one blank line where there are several. In code they stay: some languages count them. */
export function foldBlankLines(text: string): string {
  return text.replace(codeOrGap, (found) => (found.startsWith("`") ? found : "\n\n"));
}
