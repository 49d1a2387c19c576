const longest = 60;

/**
 * What a change of a file does to the words in it, as `“5 pm” to “6 pm”`. "" where markup changes as well, or where it is more than a few words.
 */
export function changeInWords(before: string, after: string): string {
  const [old, next] = [partsOf(before), partsOf(after)];
  const { start, end } = findChange(old, next);
  // "5" alone says little.
  const behind = end > 0 && !isMarkup(old.at(-end) ?? "") ? end - 1 : end;
  const [from, to] = [old, next].map((parts) => parts.slice(start, parts.length - behind));
  const isPlain = start < old.length - end && start < next.length - end && ![...(from ?? []), ...(to ?? [])].some(isMarkup);
  const [was, will] = [from, to].map((parts) => parts?.join(" ") ?? "");
  return isPlain && was && will && was.length <= longest && will.length <= longest ? `“${was}” to “${will}”` : "";
}

/** The lines that come, and those that they come in place of. */
export function changedLines(before: string, after: string): string {
  const [old, next] = [before, after].map((text) => text.split("\n")) as [string[], string[]];
  const { start, end } = findChange(old, next);
  const [gone, come] = [old, next].map((lines) => lines.slice(start, lines.length - end).join("\n"));
  return [come, gone && `${come ? "In place of" : "This goes"}:\n${gone}`].filter(Boolean).join("\n\n");
}

/** How much is the same at both ends. */
function findChange(old: readonly string[], next: readonly string[]): { start: number; end: number } {
  const shortest = Math.min(old.length, next.length);
  let start = 0;
  while (start < shortest && old[start] === next[start]) start += 1;
  let end = 0;
  while (end < shortest - start && old.at(-1 - end) === next.at(-1 - end)) end += 1;
  return { start, end };
}

/** Tags and words. */
function partsOf(text: string): string[] {
  return text.match(/<[^>]*>|[^\s<]+|</g) ?? [];
}

function isMarkup(part: string): boolean {
  return /[<>]/.test(part);
}
