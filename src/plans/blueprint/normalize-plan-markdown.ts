import { isChecklistOfSigns, withWholeBox } from "#common/plans/whole-box.ts";
import { linesOf, readPlanLines } from "./plan-lines.ts";

const heading = /^\s*#{1,6}\s/;
const listItem = /^\s*(?:[-*+]|\d+\.)\s/;
const continuation = /^\s{2,}\S/;
const tableRow = /^\s*\|/;

/** The text of a plan as it is kept. Empty when nothing stands in it. */
export function normalizePlanMarkdown(markdown: string): string {
  return normalizeMarkdownSpacing(withWholeBoxes(withoutFenceAround(withLineEnds(markdown.trim()))));
}

/** Small models write "\\n" for the end of a line. */
function withLineEnds(text: string): string {
  return text.includes("\n") || !/\\n\s*(?:\\n|[#*\d-])/.test(text) ? text : text.replaceAll("\\r", "").replaceAll("\\n", "\n");
}

const closingFence = /^`{3,}\s*$/;
const documentFence = /^`{3,}(markdown|md)?\s*$/i;

/** Models like to hand a whole document over as a code block, with a sentence before or after it. */
function withoutFenceAround(text: string): string {
  const lines = linesOf(text);
  const start = lines.findIndex((line) => line.startsWith("```"));
  const end = lines.findLastIndex((line, index) => closingFence.test(line) && hasWholeBlocks(lines.slice(start + 1, index)));
  const [opening, language] = documentFence.exec(lines[start] ?? "") ?? [];
  if (opening === undefined || end <= start) return text;
  const [before, document, after] = [lines.slice(0, start), lines.slice(start + 1, end), lines.slice(end + 1)];
  const holdsPlan = (some: readonly string[]) => readPlanLines(some).some(({ kind }) => kind === "heading" || kind === "step");
  const hasOwnText = holdsPlan([...before, ...after]) || (!language && [...before, ...after].some((line) => line.trim()));
  return hasOwnText || !holdsPlan(document) ? text : [...before, ...document, ...after].join("\n");
}

/** Whether each block of code that begins there ends there, too: else the document has ended before. */
function hasWholeBlocks(lines: readonly string[]): boolean {
  const fences = lines.filter((line) => line.startsWith("```"));
  return fences.length % 2 === 0 && fences.every((fence, index) => index % 2 === 0 || closingFence.test(fence));
}

export function withWholeBoxes(markdown: string): string {
  const isInChecklist = isChecklistOfSigns(markdown);
  return readPlanLines(linesOf(markdown)).map(({ kind, line }) => (kind === "text" ? withWholeBox(line, { isInChecklist }) : line)).join("\n");
}

/** One blank line around headings, lists, tables and code, and none too many. */
export function normalizeMarkdownSpacing(markdown: string): string {
  const lines = readPlanLines(linesOf(markdown));
  const spaced: string[] = [];
  const addBlank = () => {
    if (spaced.length > 0 && spaced.at(-1)?.trim()) spaced.push("");
  };
  let isInFence = false;
  lines.forEach(({ kind, line }, index) => {
    const next = lines[index + 1]?.line ?? "";
    const last = spaced.at(-1) ?? "";
    if (kind === "fence") {
      if (!isInFence) addBlank();
      spaced.push(line);
      if (isInFence) addBlank();
      isInFence = !isInFence;
    } else if (kind === "code") {
      spaced.push(line);
    } else if (!line.trim()) {
      addBlank();
    } else if (heading.test(line)) {
      addBlank();
      spaced.push(line);
      addBlank();
    } else if (listItem.test(line)) {
      if (!isInList(last)) addBlank();
      spaced.push(line);
      if (!isInList(next)) addBlank();
    } else if (tableRow.test(line)) {
      if (!tableRow.test(last)) addBlank();
      spaced.push(withoutBarsInCode(line));
      if (!tableRow.test(next)) addBlank();
    } else {
      spaced.push(line);
    }
  });
  const text = spaced.join("\n").trim();
  return text && `${text}\n`;
}

function isInList(line: string): boolean {
  return listItem.test(line) || continuation.test(line);
}

/** A bar ends the cell, also in code. One that is escaped doesn't. */
function withoutBarsInCode(row: string): string {
  return row.replace(/`[^`]*`/g, (code) => code.replace(/\s*(?<!\\)\|\s*/g, " / "));
}
