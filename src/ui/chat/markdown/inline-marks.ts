import type { FoundToken } from "./inline-tokens.ts";

const struck = /~~([^~]+)~~/y;
const emphasis = /\*(?![\s*])([^*\n]*)(?<!\s)\*/y;
const emphasisInside = new RegExp(emphasis.source, "g");

/** The low line also joins the words of a name, such as "file_name", and of a path. */
const joinedWords = String.raw`([^_\n]+(?:(?<=[\p{L}\p{N}])_(?=[\p{L}\p{N}])[^_\n]+)*)`;
const underscored = (mark: string) =>
  new RegExp(String.raw`(?<![\p{L}\p{N}_/\\])${mark}(?![\s_])${joinedWords}(?<!\s)${mark}(?![\p{L}\p{N}_/\\]|\.[\p{L}\p{N}])`, "yu");
const underscoredEmphasis = underscored("_");
const underscoredStrong = underscored("__");
/** "__init__" */
const pythonName = /^[a-z\d_]+$/;

/** Code between backticks: as many as opened it close it, so that it can hold fewer. */
export function readCode(text: string, at: number, marks: string): FoundToken | null {
  const start = at + marks.length;
  const close = text.indexOf(marks, start);
  if (close < 0) return null;
  const code = text.slice(start, close);
  // A blank keeps a backtick of the code away from the marks.
  return { token: { kind: "code", text: marks.length > 1 ? code.trim() : code }, end: close + marks.length };
}

/** Text between stars, low lines or tildes. */
export function readSpan(text: string, at: number): FoundToken | null {
  switch (text[at]) {
    case "~":
      return readBetween(struck, "struck", text, at);
    case "_": {
      const strong = readBetween(underscoredStrong, "strong", text, at);
      return strong && !pythonName.test(strong.token.text) ? strong : readBetween(underscoredEmphasis, "emphasis", text, at);
    }
    default:
      return readStrong(text, at) ?? readBetween(emphasis, "emphasis", text, at);
  }
}

/** It may hold emphasis, also at its ends: "***both***". */
function readStrong(text: string, at: number): FoundToken | null {
  const start = at + 2;
  if (!text.startsWith("**", at) || text.startsWith("**", start)) return null;
  const next = text.indexOf("**", start + 1);
  if (next < 0) return null;
  const close = text[next + 2] === "*" ? next + 1 : next;
  const inner = text.slice(start, close);
  if (inner.replace(emphasisInside, "").includes("*")) return null;
  return { token: { kind: "strong", text: inner }, end: close + 2 };
}

function readBetween(pattern: RegExp, kind: "struck" | "emphasis" | "strong", text: string, at: number): FoundToken | null {
  pattern.lastIndex = at;
  const [whole, inner] = pattern.exec(text) ?? [];
  return whole && inner ? { token: { kind, text: inner }, end: at + whole.length } : null;
}
