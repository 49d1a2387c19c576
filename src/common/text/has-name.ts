import { escapePattern } from "./escape-pattern.ts";

/** Whether a text holds a name as a whole: "Diablo II" isn't a part of "Diablo III", nor "Milestone 1" of "Milestone 10". */
export function hasName(text: string, name: string): boolean {
  return new RegExp(`(?<![\\p{L}\\p{N}])${escapePattern(name)}(?![\\p{L}\\p{N}])`, "iu").test(text);
}
