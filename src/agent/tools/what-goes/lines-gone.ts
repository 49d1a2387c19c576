/*
 * Lists the lines of an old text that the new one no longer holds, for finders whose step replaces
 * a text.
 */
import { plainly } from "#common/text/plainly.ts";

const mostLines = 60;

/** What a new text leaves out of the old one. */
export function linesGone(what: string, before: string, after: string): string[] {
  // Ticking a box loses nothing, so "[ ]" and "[x]" are ignored.
  const sign = (line: string) => plainly(line).replaceAll(/\[[ x]\]/g, "").trim();
  const stays = sign(after);
  // A line that only moved still counts as kept.
  const gone = before.split("\n").filter((line) => sign(line) !== "" && !stays.includes(sign(line)));
  const more = gone.length > mostLines ? `\n… and ${gone.length - mostLines} more lines` : "";
  return gone.length > 0 ? [`${what}, with these lines, which go:\n${gone.slice(0, mostLines).join("\n")}${more}`] : [];
}
