/*
 * Cuts a line into strings, numbers, names and signs with one pattern, and wraps those that have a
 * look of their own in a span. What the pattern passes over is put back as plain text, so the
 * pieces together give the whole line. Each line is coloured by itself, with nothing carried over
 * from the one before.
 */
import type { ReactNode } from "react";

const keywords = new Set(
  ("abstract as async await break case catch class const continue debugger declare def default delete do elif else enum export extends false finally fn for from function "
    + "if implements import in instanceof interface let match mod mut new None null of package pass private protected pub public readonly return self static struct super "
    + "switch this throw true True False try type typeof undefined use var void while with yield").split(" "),
);
/**
 * The order of the groups is the order in which lookOf takes them apart, so both must change
 * together. A quote that isn't closed fits no group and stays plain.
 */
const token = /("(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|`(?:\\.|[^`\\])*`)|(\d+(?:\.\d+)?)|([A-Za-z_$][\w$]*)|([^\w\s$"'`]+)/g;

/** One line of code in colours, for small previews. */
export function highlightCodeLine(line: string): ReactNode[] | " " {
  if (line === "") return " ";
  const commentAt = line.indexOf("//");
  const code = commentAt < 0 ? line : line.slice(0, commentAt);
  const pieces: ReactNode[] = [];
  // Where the last match ended. In "let x = 1; // one" the blanks between matches are added as
  // they are, "let" and "1" get spans, and the rest from "//" on follows as one piece.
  let end = 0;
  for (const match of code.matchAll(token)) {
    if (match.index > end) pieces.push(code.slice(end, match.index));
    const look = lookOf(match);
    pieces.push(look ? <span key={match.index} className={look}>{match[0]}</span> : match[0]);
    end = match.index + match[0].length;
  }
  if (end < code.length) pieces.push(code.slice(end));
  if (commentAt >= 0) pieces.push(<span key="comment" className="text-soft italic">{line.slice(commentAt)}</span>);
  return pieces;
}

/**
 * An empty result means no span. A run of signs is softened only if it is all brackets: "()" is,
 * ");" isn't.
 */
function lookOf([text, string, number, name]: RegExpExecArray): string {
  if (string) return "text-done";
  if (number) return "text-waiting";
  if (name) return keywords.has(name) ? "font-semibold text-accent" : /^[A-Z]/.test(name) ? "text-running" : "";
  return /^[()[\]{}]+$/.test(text) ? "text-soft" : "";
}
