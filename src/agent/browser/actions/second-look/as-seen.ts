/** A chat takes no more brackets in each other for a link. */
const mostNested = 2;

function inBrackets(open: string, close: string, depth = mostNested): string {
  const other = `[^${open}${close}]`;
  return depth === 0 ? `${other}*` : `(?:${other}|${open}${inBrackets(open, close, depth - 1)}${close})*`;
}

const link = new RegExp(`!?\\[(${inBrackets("\\[", "\\]")})\\]\\(${inBrackets("\\(", "\\)")}\\)`, "g");
const drawing = /^[ \t]*(`{3,4})mermaid[ \t]*\n[^]*?(?:^[ \t]*\1.*$|(?![^]))/gim;
const unseenSigns = /[\p{Cf}\p{Co}\ufe00-\ufe0f\u{e0000}-\u{e0fff}]/gu;

/** His "yes" is to what he has read: neither to signs that nothing shows, nor to where a link leads, nor to the notes in a drawing. */
export function asSeen(markdown: string): string {
  return markdown.replace(unseenSigns, "").replace(drawing, "[A drawing]").replace(link, "$1");
}
