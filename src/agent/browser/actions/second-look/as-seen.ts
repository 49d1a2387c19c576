import { unpackContextPills } from "#conversation/reply/pill-block.ts";

/** A chat takes no more brackets in each other for a link. */
const mostNested = 2;

function inBrackets(open: string, close: string, depth = mostNested): string {
  const other = `[^${open}${close}]`;
  return depth === 0 ? `${other}*` : `(?:${other}|${open}${inBrackets(open, close, depth - 1)}${close})*`;
}

const link = new RegExp(`!?\\[(${inBrackets("\\[", "\\]")})\\]\\(${inBrackets("\\(", "\\)")}\\)`, "g");
const drawing = /^[ \t]*(`{3,4})mermaid[ \t]*\n[^]*?(?:^[ \t]*\1.*$|(?![^]))/gim;
const code = /^[ \t]*(`{3,4})[^`\n]*\n[^]*?(?:^[ \t]*\1.*$|(?![^]))/gm;
const tableRow = /^.*\|.*\|.*$/gm;
/** The chat takes out what it plays or shows in its place, and what stands within a tag. */
const media = /<(vyra_\w+|audio|video|img|iframe)\b[^<>]*>[^]*?<\/\1>/gi;
const anyTag = /<[a-z!/][^<>]*>?/gi;
const unseenSigns = /[\p{Cf}\p{Co}\ufe00-\ufe0f\u{e0000}-\u{e0fff}]/gu;

/** Code and tables scroll sideways: so much of a line stands in a narrow chat. */
const seenWidth = 60;
/** A longer text wraps in its cell. */
const widestCell = 20;
const outOfSight = " [more, out of his sight]";

/**
 * His "yes" is to what he has read: neither to signs that nothing shows, nor to where a link leads, nor to the notes in a drawing, nor to what stands
 * in a tag or beyond the edge.
 */
export function asSeen(markdown: string): string {
  const seen = unpackContextPills(markdown).cleanedText.replace(unseenSigns, "").replace(media, " ").replace(anyTag, " ").replace(drawing, "[A drawing]").replace(link, "$1");
  return seen.replace(code, (block) => block.split("\n").map(seenLine).join("\n")).replace(tableRow, seenRow);
}

function seenLine(line: string): string {
  return line.length > seenWidth ? `${line.slice(0, seenWidth)}${outOfSight}` : line;
}

function seenRow(row: string): string {
  const cells = row.split("|");
  let width = 0;
  const end = cells.findIndex((cell) => (width += Math.min(cell.trim().length, widestCell)) > seenWidth);
  return end === -1 ? row : `${cells.slice(0, end).join("|")}|${outOfSight}`;
}
