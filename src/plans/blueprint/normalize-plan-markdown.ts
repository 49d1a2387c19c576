import { linesOf, readPlanLines } from "./plan-lines.ts";

const heading = /^\s*#{1,6}\s/;
const listItem = /^\s*(?:[-*+]|\d+\.)\s/;
const continuation = /^\s{2,}\S/;
const tableRow = /^\s*\|/;

/** The text of a plan as it is kept. Empty when nothing stands in it. */
export function normalizePlanMarkdown(markdown: string): string {
  const text = markdown.trim();
  // Models like to hand a whole document over as a code block.
  const [, wrapped] = /^```(?:markdown|md)[ \t]*\r?\n([\s\S]*)\n```$/i.exec(text) ?? [];
  return normalizeMarkdownSpacing(withWholeBoxes(wrapped ?? text));
}

const odd = /^(\s*)((?:[-*+]|\d+\.)\s+)?(\[\]|\[\s+[xX~]?\s*\]|\[[xX~]\s+\]|[☐☑])(?=\s+\S)/;

/** Steps as small models write them: "- [] Pay", "☐ Pay". */
export function withWholeBoxes(markdown: string): string {
  return readPlanLines(linesOf(markdown)).map(({ kind, line }) => {
    if (kind !== "text") return line;
    return line.replace(odd, (found, indent: string, marker = "", box: string) => {
      if (!marker && box.startsWith("[")) return found;
      return `${indent}${marker || "- "}[${/[x☑]/i.test(box) ? "x" : box.includes("~") ? "~" : " "}]`;
    });
  }).join("\n");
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
