/**
 * Like `replace`, but many times quicker where thousands of matches are looked at. Null leaves a match as it is;
 * the search then goes on from the pattern's `lastIndex`.
 */
export function replaceMatches(text: string, pattern: RegExp, replacementOf: (found: RegExpExecArray) => string | null): string {
  const parts: string[] = [];
  let end = 0;
  pattern.lastIndex = 0;
  for (let found = pattern.exec(text); found; found = pattern.exec(text)) {
    const replacement = replacementOf(found);
    if (replacement === null) continue;
    parts.push(text.slice(end, found.index), replacement);
    end = pattern.lastIndex;
  }
  return parts.join("") + text.slice(end);
}
