import { withoutEntities } from "#common/text/without-entities.ts";
import { readFormula } from "./inline-formulas.ts";
import { readCode, readEscaped, readSpan } from "./inline-marks.ts";
import { readFootnote, readLink } from "./inline-links.ts";

export type InlineToken =
  | { kind: "text" | "code" | "strong" | "struck" | "emphasis" | "address"; text: string }
  | { kind: "link" | "image"; text: string; target: string };

export interface FoundToken {
  token: InlineToken;
  /** The first character after it. */
  end: number;
}

/** Punctuation at the end stays outside, but not the bracket that closes one in the address. */
const address =
  /(?:https?:\/\/|file:\/\/\/)(?:\([^\s<>"'“”‘’«»()]*\)|[^\s<>"'“”‘’«»()])*(?:\([^\s<>"'“”‘’«»()]*\)|[^\s<>"'“”‘’«»`.,;!?()\]])/iy;

/**
 * Cuts the text of one block into what is drawn differently. Each reader looks only as far as the next marks of its own
 * kind: a log full of them takes no longer than other texts.
 */
export function readInlineTokens(text: string): InlineToken[] {
  const tokens: InlineToken[] = [];
  const beginnings = /`+|\\[([*_~`$#>]|\$\$?|!?\[|[*~_]|https?:\/\/|file:\/\/\//gi;
  let end = 0;
  for (let mark = beginnings.exec(text); mark; mark = beginnings.exec(text)) {
    const { 0: sign, index } = mark;
    const found = readToken(text, index, sign);
    if (!found) {
      // Backticks stand together; of other marks the next may begin something.
      if (!sign.startsWith("`")) beginnings.lastIndex = index + 1;
      continue;
    }
    if (index > end) tokens.push({ kind: "text", text: text.slice(end, index) });
    tokens.push(found.token);
    end = found.end;
    beginnings.lastIndex = end;
  }
  if (end < text.length) tokens.push({ kind: "text", text: text.slice(end) });
  return text.includes("&") ? tokens.map(asRead) : tokens;
}

/** What is emphasised is cut further, and the label of a link as well. */
function asRead(token: InlineToken): InlineToken {
  if (token.kind === "link" || token.kind === "image") return { ...token, target: withoutEntities(token.target) };
  return token.kind === "text" || token.kind === "address" ? { ...token, text: withoutEntities(token.text) } : token;
}

function readToken(text: string, at: number, sign: string): FoundToken | null {
  if (sign.startsWith("`")) return readCode(text, at, sign);
  if (/^(?:\\[([]|\$)/.test(sign)) return readFormula(text, at);
  if (sign.startsWith("\\")) return readEscaped(text, at);
  if (sign.endsWith("[")) return readFootnote(text, at) ?? readLink(text, at);
  if (sign.length === 1) return readSpan(text, at);
  address.lastIndex = at;
  const [found] = address.exec(text) ?? [];
  return found ? { token: { kind: "address", text: found }, end: at + found.length } : null;
}
