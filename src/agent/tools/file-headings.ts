/**
 * The lines by which a step's result says which file, or whose output, it holds. Later steps find them again here, to know which
 * results still tell how things stand.
 */
export const fileHeading = (path: string, about: string) => `=== FILE: ${path} (${about}) ===`;
export const writtenLine = (path: string, size: string) => `✅ Wrote ${path} (${size}).`;
export const linesHeading = (path: string, first: number, last: number, count: number) => `=== ${path}, LINES ${first} TO ${last} OF ${count} ===`;
export const editedLine = (path: string, line: number) => `✅ Edited ${path}, from line ${line} on.`;
export const outputHeading = (name: string, exitCode: number, durationMs: number) => `=== ${name} (Exit Code: ${exitCode} • ${durationMs}ms) ===`;

/** A file from its first line to its last, or what the last command has printed. */
const whole = /^(?:=== FILE: (.+) \(.*\) ===|✅ Wrote (.+) \(\d+ lines?[,;] [^()]+\)\.|=== .+ \((Exit Code): .*)$/gm;
const part = /^(?:=== (.+), LINES \d+ TO \d+ OF \d+ ===|✅ Edited (.+), from line \d+ on\.)$/gm;

/** Whose text stands whole in a result, and of which it holds a part. */
export function filesIn(result: string): { wholes: string[]; parts: string[] } {
  const namesIn = (pattern: RegExp) => [...result.matchAll(pattern)].flatMap(([, ...names]) => names.filter(Boolean));
  return { wholes: namesIn(whole), parts: namesIn(part) };
}
