/*
 * Turns Markdown into a string of plain HTML tags without classes or styles. The text is first
 * parsed into blocks; `blockToHtml` writes each, and `inline` reads the tokens of its text.
 * Quotes, nested lists and marks within marks lead back into the same functions. Text is escaped
 * where it is written out, so whatever `inline` and `link` return is finished HTML and mustn't be
 * escaped again.
 */
import { notFormula } from "#common/text/csv-cell.ts";
import { escapeHtml } from "#common/text/escape-html.ts";
import { readInlineTokens, type InlineToken } from "./inline-tokens.ts";
import { parseMarkdownBlocks, type MarkdownBlock, type MarkdownListItem } from "./markdown-blocks.ts";
import type { TableText } from "./table-text.ts";

/** For mail and office programs, which would show the marks. */
export function markdownToHtml(markdown: string): string {
  return parseMarkdownBlocks(markdown).map(blockToHtml).join("");
}

function blockToHtml(block: MarkdownBlock): string {
  switch (block.kind) {
    case "code":
      return `<pre><code>${escapeHtml(block.code.trimEnd())}</code></pre>`;
    case "hr":
      return "<hr>";
    case "heading":
      // The parser gives levels 1 to 4 only, so this is always a real heading tag.
      return `<h${block.level}>${inline(block.text)}</h${block.level}>`;
    case "table":
      return tableToHtml(block);
    case "callout":
      // The lines have lost one ">" and are parsed as a text of their own, so a quote can hold
      // lists, tables and further quotes.
      return `<blockquote><p><strong>${block.variant}</strong></p>${markdownToHtml(block.lines.join("\n"))}</blockquote>`;
    case "blockquote":
      return `<blockquote>${markdownToHtml(block.lines.join("\n"))}</blockquote>`;
    case "list":
      return listToHtml(block.items);
    case "paragraph":
      return `<p>${inline(block.text)}</p>`;
  }
}

/** `isMarkdown` tells whether the cells hold marks. */
export function tableToHtml({ headers, alignments, rows }: TableText, isMarkdown = true): string {
  // A cell that `notFormula` changes is written with that change and its marks aren't read: "=A1"
  // becomes "'=A1". Others go through `inline`, if they hold marks at all.
  const toCell = (text: string) => (notFormula(text) === text && isMarkdown ? inline(text) : escapeHtml(notFormula(text)));
  const toRow = (cells: readonly string[], tag: "th" | "td") =>
    `<tr>${cells.map((cell, column) => `<${tag} align="${alignments[column] ?? "left"}">${toCell(cell)}</${tag}>`).join("")}</tr>`;
  return `<table border="1"><thead>${toRow(headers, "th")}</thead><tbody>${rows.map((cells) => toRow(cells, "td")).join("")}</tbody></table>`;
}

/** What stands further in belongs to the item before it. */
function listToHtml(items: readonly MarkdownListItem[]): string {
  const [first] = items;
  if (!first) return "";
  // Where the kind changes between "-" and "1." at the outer level, another list begins. Deeper
  // items don't count here; they are split when their own turn comes.
  const end = items.findIndex(({ indent, ordered }, index) => index > 0 && indent <= first.indent && ordered !== first.ordered);
  const own = end < 0 ? items : items.slice(0, end);
  // For "- a", "  - b", "  - c", "- d" the starts are 0 and 3: "b" and "c" go into "a". Items less
  // far in than the first count as its equals.
  const starts = own.flatMap(({ indent }, index) => (indent <= first.indent ? index : []));
  const entries = starts.map((start, index) => {
    // After the last start `starts[index + 1]` is undefined, and `slice` runs to the end.
    const [item, ...inner] = own.slice(start, starts[index + 1]);
    return item ? `<li>${taskSign(item)}${inline(item.text)}${listToHtml(inner)}</li>` : "";
  });
  // A list that goes on behind a piece of code keeps its numbers.
  const list = first.ordered ? `<ol start="${first.number}">${entries.join("")}</ol>` : `<ul>${entries.join("")}</ul>`;
  // The remainder begins with the item of the other kind and is shorter each time, so this ends.
  return list + (end < 0 ? "" : listToHtml(items.slice(end)));
}

function taskSign({ checked }: MarkdownListItem): string {
  // A task that was begun, "mixed", gets the empty box like an open one.
  return checked === undefined ? "" : checked === true ? "☑ " : "☐ ";
}

function inline(text: string): string {
  return readInlineTokens(text).map(tokenToHtml).join("");
}

/**
 * The text of strong, struck, emphasis and links is read for marks again; that of code and
 * addresses is taken literally.
 */
function tokenToHtml(token: InlineToken): string {
  switch (token.kind) {
    case "text":
      // Escaping comes first, so a break is looked for as "&lt;br&gt;". Any other tag in the text
      // stays visible as text.
      return escapeHtml(token.text).replace(/\n|&lt;br\s*\/?&gt;/gi, "<br>");
    case "code":
      return `<code>${escapeHtml(token.text)}</code>`;
    case "strong":
      return `<strong>${inline(token.text)}</strong>`;
    case "struck":
      return `<s>${inline(token.text)}</s>`;
    case "emphasis":
      return `<em>${inline(token.text)}</em>`;
    case "address":
      return link(token.text, escapeHtml(token.text));
    case "image":
      return link(token.target, escapeHtml(token.text || "Image"));
    case "link":
      return link(token.target, inline(token.text));
  }
}

/** The owner's own files are nowhere for others. */
function link(target: string, label: string): string {
  // Expects `label` as HTML, but escapes `target` itself. Other targets leave only the label.
  return /^https?:\/\//i.test(target) ? `<a href="${escapeHtml(target)}">${label}</a>` : label;
}
