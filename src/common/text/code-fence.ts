/** The marks around a text that may hold blocks of code itself: longer than any of theirs. */
export function fenceAround(text: string): string {
  const longestRun = Math.max(2, ...Array.from(text.matchAll(/^\s*(`{3,})/gm), ([, run = ""]) => run.length));
  return "`".repeat(longestRun + 1);
}

/** A text that breaks off, maybe within a block of code, which would swallow whatever comes to stand behind it. */
export function withClosedFence(text: string): string {
  const isInCode = (text.match(/^\s*```/gm)?.length ?? 0) % 2 === 1;
  return isInCode ? `${text}\n\`\`\`` : text;
}
