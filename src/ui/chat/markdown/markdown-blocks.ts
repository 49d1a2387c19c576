/*
 * Cuts a Markdown text into blocks, line by line, and keeps the finished ones while the text
 * grows. `parseMarkdownBlocks` uses a new `GrowingMarkdown` once; whoever keeps an instance hands
 * it the whole text each time, not just what was added. `findBlocks` walks the lines, `readBlock`
 * decides what begins at a line, and each reader returns its block with the line where the walk
 * goes on. Marks inside a line, such as stars and links, stay in the blocks' texts.
 */
import { readSeparatorRow, splitTableRow, type ColumnAlignment } from "./table-text.ts";

export type CalloutVariant = "NOTE" | "TIP" | "IMPORTANT" | "WARNING" | "CAUTION";

export interface MarkdownListItem {
  /** From 0 to 3. */
  indent: number;
  ordered: boolean;
  /** As written: items aren't numbered anew. */
  number?: string;
  /** Only of a task; "mixed" for one that was begun. */
  checked?: boolean | "mixed";
  text: string;
}

export type MarkdownBlock =
  /** Unclosed: the text ended before the closing fence. */
  | { kind: "code"; language: string; code: string; isUnclosed: boolean }
  | { kind: "hr" }
  | { kind: "heading"; level: number; text: string }
  /** Every row is as long as the headers. */
  | { kind: "table"; headers: string[]; alignments: ColumnAlignment[]; rows: string[][] }
  | { kind: "callout"; variant: CalloutVariant; lines: string[] }
  | { kind: "blockquote"; lines: string[] }
  /** Each item is a line of the text. */
  | { kind: "list"; items: MarkdownListItem[]; firstLine: number }
  | { kind: "paragraph"; text: string };

/**
 * `start` counts within the lines given to `findBlocks`, not from the top of the whole text.
 */
interface FoundBlock {
  block: MarkdownBlock;
  /** Its first line. */
  start: number;
  /**
   * As it was before this block was read, so that a later parse can begin again at `start`.
   */
  isAfterWordyFence: boolean;
}

interface ReadBlock {
  block: MarkdownBlock;
  /** The first line after it. */
  end: number;
}

/** Editors write the file there: "ts:src/app.ts", "12:20:src/app.ts". */
const fence = /^(`{3,4})([^\s`]*)$/;
/** With more words than a language, it begins no code. What closes it mustn't begin any either: the rest of the reply would be code. */
const wordyFence = /^[ \t]*`{3,4}[^\s`]+\s[^`]+$/m;
const bareFence = /^`{3,4}$/;
const heading = /^(#{1,4})\s+(.+)$/;
const headingStart = /^#{1,4}\s/;
/**
 * Allows no blanks between the signs: "- - -" is a list item.
 */
const rule = /^(?:-{3,}|\*{3,}|_{3,})$/;
/**
 * Captures the space in front, so it has to be tested against the untrimmed line. Without a blank
 * after the sign, as in "-a", there is no item.
 */
const listItem = /^(\s*)(?:[-*•]|(\d+)\.)\s+(.*)$/;
/**
 * The blank after the box is required: "[x]" alone is an item's text.
 */
const task = /^\[([ xX~])\]\s+(.*)$/;
const callout = /^\[!(NOTE|TIP|IMPORTANT|WARNING|CAUTION)\](.*)$/i;
const speechTags = /<vyra_speak[^>]*>|<\/vyra_speak>/g;

export function parseMarkdownBlocks(text: string | null | undefined): MarkdownBlock[] {
  return new GrowingMarkdown().parse(text ?? "");
}

/**
 * Parses a text again and again while it grows at its end. Blocks that more text can't change any more
 * are kept: they are neither parsed again nor, being the same objects, drawn again.
 */
export class GrowingMarkdown {
  /**
   * Kept as it is after the speech tags and "\r\n" were replaced, since it is compared with such
   * text. Unless empty, it ends with a line break.
   */
  #settledText = "";
  /**
   * How many lines the settled text has; added to `firstLine` of the lists found after it.
   */
  #settledLines = 0;
  #settledBlocks: readonly MarkdownBlock[] = [];
  #isAfterWordyFence = false;

  parse(source: string): MarkdownBlock[] {
    // Comes before the comparison below, which would otherwise hold raw text against cleaned text.
    const text = source.replace(speechTags, "").replaceAll("\r\n", "\n");
    // The text was replaced or changed within its settled part, so nothing kept is valid any more.
    if (!text.startsWith(this.#settledText)) {
      this.#settledText = "";
      this.#settledLines = 0;
      this.#settledBlocks = [];
      this.#isAfterWordyFence = false;
    }
    // The settled text ends with a line break, so the first line here is a whole one.
    const lines = text.slice(this.#settledText.length).split("\n");
    const found = findBlocks(lines, this.#settledLines, this.#isAfterWordyFence);
    const blocks = [...this.#settledBlocks, ...found.map(({ block }) => block)];

    // Where a block ends is decided by the line after it and the next; the last line may still grow.
    const open = found.findLastIndex(({ start }) => start <= lines.length - 3);
    // All before the open block is settled, the block itself isn't. For "a", "", "b", "", "c" the
    // blocks start at 0, 2 and 4; the last start up to 5 - 3 is 2, so the first two lines and the
    // block "a" are settled and "b" is read again next time. If no block starts early enough, this
    // is 0 and nothing changes.
    const openStart = found[open]?.start ?? 0;
    if (openStart > 0) {
      this.#settledText += `${lines.slice(0, openStart).join("\n")}\n`;
      this.#settledLines += openStart;
      // `blocks` begins with those settled before, so their number is added to `open`, which
      // counts only the newly found.
      this.#settledBlocks = blocks.slice(0, this.#settledBlocks.length + open);
      this.#isAfterWordyFence = found[open]?.isAfterWordyFence ?? false;
    }
    return blocks;
  }
}

function findBlocks(lines: readonly string[], linesBefore: number, isFirstAfterWordyFence: boolean): FoundBlock[] {
  const found: FoundBlock[] = [];
  let isAfterWordyFence = isFirstAfterWordyFence;
  let start = 0;
  while (start < lines.length) {
    const line = lineAt(lines, start);
    // After a wordy fence the next bare one is taken for its closing and skipped.
    if (line === "" || (isAfterWordyFence && bareFence.test(line))) {
      // A blank line leaves the state as it is; only the fence uses it up.
      if (line) isAfterWordyFence = false;
      start += 1;
      continue;
    }
    const { block, end } = readBlock(lines, start, linesBefore);
    // Stored before the state changes below, because it must tell what held when this block began.
    found.push({ block, start, isAfterWordyFence });
    if (block.kind === "code") isAfterWordyFence = false;
    else if (block.kind === "paragraph" && wordyFence.test(block.text)) isAfterWordyFence = true;
    start = end;
  }
  return found;
}

/**
 * The order decides where a line fits several kinds: "# a | b" is a heading even above a row of
 * dashes, while "- a | b" above "--|--" is a table, not a list. Each reader ends after `start`, or
 * the walk in `findBlocks` would never finish.
 */
function readBlock(lines: readonly string[], start: number, linesBefore: number): ReadBlock {
  const line = lineAt(lines, start);
  const [, fenceMarks, language] = fence.exec(line) ?? [];
  if (fenceMarks) return readCode(lines, start, fenceMarks, language || "plaintext");
  if (rule.test(line)) return { block: { kind: "hr" }, end: start + 1 };
  const [, marks, title] = heading.exec(line) ?? [];
  if (marks && title) return { block: { kind: "heading", level: marks.length, text: title.trim() }, end: start + 1 };
  const alignments = tableStart(lines, start);
  if (alignments) return readTable(lines, start, alignments);
  if (line.startsWith(">")) return readQuote(lines, start);
  if (listItem.test(lines[start] ?? "")) return readList(lines, start, linesBefore);
  return readParagraph(lines, start);
}

function readCode(lines: readonly string[], start: number, marks: string, language: string): ReadBlock {
  // Any line that begins with the same marks closes the code, also "``` end". A fence of four
  // marks can therefore hold lines with three.
  const closing = lines.findIndex((line, index) => index > start && line.trimStart().startsWith(marks));
  const isUnclosed = closing === -1;
  const end = isUnclosed ? lines.length : closing;
  // Under a list item, code stands as far in as its fence.
  const indent = new RegExp(`^[ \\t]{0,${(lines[start] ?? "").search(/\S/)}}`);
  // Takes off at most the fence's own indent: with a fence two blanks in, six blanks become four,
  // and a line with only one loses just that.
  const code = lines.slice(start + 1, end).map((line) => line.replace(indent, "")).join("\n");
  return { block: { kind: "code", language, code, isUnclosed }, end: isUnclosed ? end : end + 1 };
}

function tableStart(lines: readonly string[], start: number): ColumnAlignment[] | null {
  const line = lineAt(lines, start);
  const next = lines[start + 1];
  // The header needs a "|" and at least one cell, so a line of "|" alone begins no table.
  if (!line.includes("|") || next === undefined || splitTableRow(line).length === 0) return null;
  return readSeparatorRow(next);
}

function readTable(lines: readonly string[], start: number, alignments: readonly ColumnAlignment[]): ReadBlock {
  const headers = splitTableRow(lineAt(lines, start));
  // Skips the header and the dashes. A blank line has no "|" and so ends the table; without any
  // rows `end` is `start + 2`.
  const end = endOfRun(lines, start + 2, (line) => line.includes("|"));
  const rows = lines.slice(start + 2, end).map((line) => {
    const cells = splitTableRow(line);
    return headers.map((_, column) => cells[column] ?? "");
  });
  const columns = headers.map((_, column) => alignments[column] ?? "left");
  return { block: { kind: "table", headers, alignments: columns, rows }, end };
}

function readQuote(lines: readonly string[], start: number): ReadBlock {
  const end = endOfRun(lines, start, (line) => line.startsWith(">"));
  // Only one blank after ">" goes, so that indents within the quote survive.
  const [first = "", ...rest] = lines.slice(start, end).map((line) => line.trim().replace(/^>\s?/, ""));
  const [, variant, firstText = ""] = callout.exec(first) ?? [];
  if (!variant) return { block: { kind: "blockquote", lines: [first, ...rest] }, end };
  // Words behind the sign become the first line; if there are none, no empty line is left in their
  // place.
  const text = firstText.trim() ? [firstText.trim(), ...rest] : rest;
  // The pattern ignores case, but the type knows only capitals.
  return { block: { kind: "callout", variant: variant.toUpperCase() as CalloutVariant, lines: text }, end };
}

function readList(lines: readonly string[], start: number, linesBefore: number): ReadBlock {
  const items: MarkdownListItem[] = [];
  for (const line of lines.slice(start)) {
    // An item without indent has an empty `space`, so only `match` tells whether the line fits.
    // Any other line, also a blank one, ends the list.
    const [match, space = "", number, text = ""] = listItem.exec(line) ?? [];
    if (match === undefined) break;
    // Two blanks or one tab make a step: four blanks give 2, one blank gives 0, five tabs would
    // give 5 and are held at 3.
    const indent = Math.min(3, Math.floor(space.replaceAll("\t", "  ").length / 2));
    const [, mark, taskText] = task.exec(text) ?? [];
    items.push({
      indent,
      ordered: number !== undefined,
      ...(number !== undefined && { number }),
      ...(mark !== undefined && { checked: mark === "~" ? "mixed" : mark !== " " }),
      text: taskText ?? text,
    });
  }
  // Each item took exactly one line, so the item at index `i` stands on line `firstLine + i` of
  // the cleaned text.
  return { block: { kind: "list", items, firstLine: linesBefore + start }, end: start + items.length };
}

function readParagraph(lines: readonly string[], start: number): ReadBlock {
  let end = start + 1;
  // The first line is taken unasked, even if it looks like a fence: that is how a wordy fence
  // becomes a paragraph.
  while (end < lines.length && !endsParagraph(lines, end)) end += 1;
  return { block: { kind: "paragraph", text: lines.slice(start, end).join("\n") }, end };
}

/**
 * Has to know every kind that `readBlock` does: a beginning missed here would be swallowed by the
 * paragraph above it. The separator row is looked for one line further down, since a table shows
 * only there.
 */
function endsParagraph(lines: readonly string[], index: number): boolean {
  const line = lineAt(lines, index);
  return (
    line === "" || line.startsWith("```") || headingStart.test(line) || rule.test(line) || line.startsWith(">") ||
    listItem.test(lines[index] ?? "") || (line.includes("|") && readSeparatorRow(lines[index + 1] ?? "") !== null)
  );
}

function endOfRun(lines: readonly string[], start: number, belongs: (line: string) => boolean): number {
  let end = start;
  while (end < lines.length && belongs(lineAt(lines, end))) end += 1;
  return end;
}

function lineAt(lines: readonly string[], index: number): string {
  // Past the last line it gives "", so the end of the text reads like a blank line.
  return (lines[index] ?? "").trim();
}
