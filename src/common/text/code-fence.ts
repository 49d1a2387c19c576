/** The marks around a text that may hold blocks of code itself: longer than any of theirs. */
export function fenceAround(text: string): string {
  const longestRun = Math.max(2, ...Array.from(text.matchAll(/^\s*(`{3,})/gm), ([, run = ""]) => run.length));
  return "`".repeat(longestRun + 1);
}
