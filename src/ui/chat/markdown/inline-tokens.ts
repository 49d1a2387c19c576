export type InlineToken =
  | { kind: "text" | "code" | "strong" | "struck" | "emphasis" | "address"; text: string }
  | { kind: "link" | "image"; text: string; target: string };

const code = "`[^`]+`";
const strong = "\\*\\*[^*]+\\*\\*";
const struck = "~~[^~]+~~";
const emphasis = "\\*(?![\\s*])[^*\\n]*(?<!\\s)\\*";
const image = "!\\[[^\\]]*\\]\\([^)]*\\)";
const link = "\\[[^\\]]+\\]\\((?:https?://|file:///|[a-z]:[\\\\/]|/api/bridge/)[^)]*\\)";
/** Punctuation at the end stays outside, but not the bracket that closes one in the address. */
const address =
  "(?:https?://|file:///)(?:\\([^\\s<>\"'()]*\\)|[^\\s<>\"'()])*(?:\\([^\\s<>\"'()]*\\)|[^\\s<>\"'`.,;!?()\\]])";

const anyToken = new RegExp([code, strong, struck, emphasis, image, link, address].join("|"), "gi");
const linkParts = /^!?\[([^\]]*)\]\(([^)]*)\)$/;

/** Cuts the text of one block into what is drawn differently. */
export function readInlineTokens(text: string): InlineToken[] {
  const tokens: InlineToken[] = [];
  let end = 0;
  for (const { 0: piece, index } of text.matchAll(anyToken)) {
    if (index > end) tokens.push({ kind: "text", text: text.slice(end, index) });
    tokens.push(readToken(piece));
    end = index + piece.length;
  }
  if (end < text.length) tokens.push({ kind: "text", text: text.slice(end) });
  return tokens;
}

function readToken(piece: string): InlineToken {
  if (piece.startsWith("`")) return { kind: "code", text: piece.slice(1, -1) };
  if (piece.startsWith("**")) return { kind: "strong", text: piece.slice(2, -2) };
  if (piece.startsWith("~~")) return { kind: "struck", text: piece.slice(2, -2) };
  if (piece.startsWith("*")) return { kind: "emphasis", text: piece.slice(1, -1) };
  const [, label = "", target] = linkParts.exec(piece) ?? [];
  if (target === undefined) return { kind: "address", text: piece };
  return { kind: piece.startsWith("!") ? "image" : "link", text: label, target: target.trim() };
}
