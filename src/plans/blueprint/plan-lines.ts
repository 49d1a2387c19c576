import type { PlanChecklistItem } from "#common/plans/plan-record.ts";

/** A line of a plan. Everything that counts a plan's steps reads its lines here, so that the numbers agree. */
export type PlanLine = { line: string } & (
  /** Also every line between two fences. */
  | { kind: "fence" | "code" | "text" }
  | { kind: "heading"; level: number; text: string }
  /** `before` and `after` are the line without its mark. */
  | { kind: "step"; status: PlanChecklistItem["status"]; label: string; before: string; after: string }
);

/** Code that begins and ends in one line is none. */
const fence = /^\s*`{3,}[^`]*$/;
const heading = /^\s*(#{1,4})\s+(\S.*)$/;
const step = /^(\s*(?:[-*+]|\d+\.)\s+\[)([ xX~/-])(\]\s+(\S.*))$/;

/** The lines of a text, with Windows' line ends read as "\n". */
export function linesOf(markdown: string): string[] {
  return markdown.replaceAll("\r\n", "\n").split("\n");
}

/** The cells of a table's row, as they are written there: a bar within one has a "\" before it. */
export function cellsOf(row: string): string[] {
  return row.trim().replace(/^\||(?<!\\)\|$/g, "").split(/(?<!\\)\|/).map((cell) => cell.trim());
}

/** What each line of a plan is; the result has as many entries as there are lines. */
export function readPlanLines(lines: readonly string[]): PlanLine[] {
  let isInFence = false;
  return lines.map((line) => {
    if (fence.test(line)) {
      isInFence = !isInFence;
      return { line, kind: "fence" };
    }
    return isInFence ? { line, kind: "code" } : readLine(line);
  });
}

function readLine(line: string): PlanLine {
  const [, marks, title] = heading.exec(line) ?? [];
  if (marks && title) return { line, kind: "heading", level: marks.length, text: title.trim() };
  const [, before, mark, after, label] = step.exec(line) ?? [];
  if (before === undefined || mark === undefined || after === undefined) return { line, kind: "text" };
  const status = /x/i.test(mark) ? "done" : mark === " " ? "pending" : "in_progress";
  return { line, kind: "step", status, label: (label ?? "").trim(), before, after };
}
