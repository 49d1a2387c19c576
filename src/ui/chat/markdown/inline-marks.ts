import type { FoundToken } from "./inline-tokens.ts";

const struck = /~~([^~]+)~~/y;
const emphasis = /\*(?![\s*])([^*\n]*)(?<!\s)\*/y;
const emphasisInside = new RegExp(emphasis.source, "g");
/** What stands in code marks nothing. */
const codeInside = /(`+)[^]*?\1/g;
/** Other scripts have no blanks around what they emphasise. */
const joinsWords = /[\p{Script=Latin}\p{N}]/u;
const longestWord = 100;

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

/** Models write "\$25" or "snake\_case" for a sign that is meant as it stands. In a path of Windows the backslash is one. */
export function readEscaped(text: string, at: number): FoundToken | null {
  const [before = ""] = /\S*$/.exec(text.slice(Math.max(0, at - longestWord), at)) ?? [];
  const [behind = ""] = /^\S*/.exec(text.slice(at + 1, at + longestWord)) ?? [];
  if (/\\$|(?<![a-z])[a-z]:$/i.test(before) || /\\[\p{L}\p{N}.]/u.test(`${before} ${behind}`)) return null;
  return { token: { kind: "text", text: text.charAt(at + 1) }, end: at + 2 };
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
      return readStrong(text, at) ?? readEmphasis(text, at);
  }
}

/** "60*40*30 cm" is a product, and "a 3*-hotel or a 4*-hotel" has stars. */
function readEmphasis(text: string, at: number): FoundToken | null {
  const found = readBetween(emphasis, "emphasis", text, at);
  const isInWord = found && joinsWords.test(text[at - 1] ?? "") && (joinsWords.test(text[found.end] ?? "") || /^\p{P}/u.test(found.token.text));
  return isInWord ? null : found;
}

/** It may hold emphasis, also at its ends: "***both***". */
function readStrong(text: string, at: number): FoundToken | null {
  const start = at + 2;
  if (!text.startsWith("**", at) || text.startsWith("**", start)) return null;
  const next = closingStars(text, start);
  if (next === undefined) return null;
  const close = text[next + 2] === "*" ? next + 1 : next;
  const inner = text.slice(start, close);
  // "**3 * 4 = 12**" holds a sum, "2**3 * 4**5" is one.
  const words = /\w/.test(text[at - 1] ?? "") ? inner : inner.replace(/ \* |(?<=\d)\*(?=\d)/g, "");
  if (words.replace(codeInside, "").replace(emphasisInside, "").includes("*")) return null;
  return { token: { kind: "strong", text: inner }, end: close + 2 };
}

function closingStars(text: string, from: number): number | undefined {
  const marks = /`+|\*\*/g;
  marks.lastIndex = from;
  for (let mark = marks.exec(text); mark; mark = marks.exec(text)) {
    const [sign] = mark;
    if (sign === "**") return mark.index;
    const code = readCode(text, mark.index, sign);
    if (code) marks.lastIndex = code.end;
  }
  return undefined;
}

function readBetween(pattern: RegExp, kind: "struck" | "emphasis" | "strong", text: string, at: number): FoundToken | null {
  pattern.lastIndex = at;
  const [whole, inner] = pattern.exec(text) ?? [];
  // A mark in the middle of code ends nothing.
  if (!whole || !inner || inner.replace(codeInside, "").includes("`")) return null;
  return { token: { kind, text: inner }, end: at + whole.length };
}
