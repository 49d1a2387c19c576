import { prepareMessageContent } from "#conversation/reply/message-content.ts";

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
/** The chat plays or shows these in their place. Any other tag is text to it. */
const media = /<(vyra_media|audio|video|img|iframe)\s([^>]*)>/gi;
const strayTags = /<vyra_speak[^<>]*>|<\/vyra_(?:speak|media)>|<(?:vyra_\w*|(?:audio|video|img|iframe)\s+[\w-]+=)[^>`\n]*$/gi;
const lineBreak = /<br\s*\/?>/gi;
/** What stands there is no tag, also where its end never comes. */
const fenced = /(```[^]*?```|^[^\S\n]*`{3,4}[^\s`]*[^\S\n]*$[^]*)/gm;
const codeSpan = /`[^`\n]+(?:`|$)/g;
/** It may say anything. */
const picture = " [A picture or film that he sees, and nobody else has read] ";
const unseenSigns = /[\p{Cf}\p{Co}\ufe00-\ufe0f\u{e0000}-\u{e0fff}]/gu;

/** Code and tables scroll sideways: so much of a line stands in a narrow chat. */
const seenWidth = 60;
/** A longer text wraps in its cell. */
const widestCell = 20;
const outOfSight = " [more, out of his sight]";

/**
 * His "yes" is to what he has read: neither to signs that nothing shows, nor to where a link leads, nor to the notes in a drawing, nor to what stands
 * in the tag of a picture or beyond the edge.
 */
export function asSeen(markdown: string): string {
  const shown = prepareMessageContent(markdown).visibleContent.split(fenced).map((part, index) => (index % 2 === 1 ? part : withoutMedia(part))).join("");
  const seen = shown.replace(unseenSigns, "").replace(drawing, "[A drawing]").replace(link, (whole, words: string) => (whole.startsWith("!") ? picture : words));
  return seen.replace(code, (block) => block.split("\n").map(seenLine).join("\n")).replace(tableRow, seenRow);
}

/** With all that stands within them. */
function withoutMedia(text: string): string {
  let rest = "";
  let end = 0;
  for (const { 0: tag, 1: name, 2: attributes = "", index } of text.replace(codeSpan, (span) => " ".repeat(span.length)).matchAll(media)) {
    if (index < end) continue;
    rest += text.slice(end, index) + picture;
    end = index + tag.length;
    const closing = `</${name}>`;
    const close = attributes.endsWith("/") ? -1 : text.toLowerCase().indexOf(closing.toLowerCase(), end);
    if (close >= 0) end = close + closing.length;
  }
  return (rest + text.slice(end)).replace(strayTags, "").replace(lineBreak, "\n");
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
