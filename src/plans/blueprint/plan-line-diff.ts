import type { PlanRevision } from "#common/plans/plan-record.ts";
import { linesOf } from "./plan-lines.ts";

/** Line numbers count from 1. */
export type PlanDiffLine =
  | { type: "unchanged"; text: string; oldLineNo: number; newLineNo: number }
  | { type: "removed"; text: string; oldLineNo: number }
  | { type: "added"; text: string; newLineNo: number };

interface PlanLineDiff {
  fromVersion: number;
  toVersion: number;
  addedCount: number;
  removedCount: number;
  lines: PlanDiffLine[];
}

type ComparedRevision = Pick<PlanRevision, "markdown" | "version">;

/** Above this, lines are compared place by place: the table would take too long, and its cells too small. */
const mostCells = 600_000;

export function diffPlanRevisions(from: ComparedRevision, to: ComparedRevision): PlanLineDiff {
  const oldLines = linesOf(from.markdown);
  const newLines = linesOf(to.markdown);
  const lines = compareLines(oldLines, newLines);
  return {
    fromVersion: from.version,
    toVersion: to.version,
    addedCount: lines.filter(({ type }) => type === "added").length,
    removedCount: lines.filter(({ type }) => type === "removed").length,
    lines,
  };
}

/** Most changes touch one place: only what lies between the equal beginning and the equal end is compared. */
function compareLines(oldLines: readonly string[], newLines: readonly string[]): PlanDiffLine[] {
  const shorter = Math.min(oldLines.length, newLines.length);
  let start = 0;
  while (start < shorter && oldLines[start] === newLines[start]) start += 1;
  let end = 0;
  while (end < shorter - start && oldLines.at(-1 - end) === newLines.at(-1 - end)) end += 1;

  const [oldMiddle, newMiddle] = [oldLines.slice(start, oldLines.length - end), newLines.slice(start, newLines.length - end)];
  const compare = oldMiddle.length * newMiddle.length > mostCells ? comparePlaces : compareSequences;
  const unchanged = (text: string, index: number, shift = 0): PlanDiffLine =>
    ({ type: "unchanged", text, oldLineNo: index + 1, newLineNo: index + 1 + shift });
  return [
    ...oldLines.slice(0, start).map((text, index) => unchanged(text, index)),
    ...compare(oldMiddle, newMiddle).map((line) => movedDown(line, start)),
    ...oldLines.slice(oldLines.length - end).map((text, index) => unchanged(text, oldLines.length - end + index, newLines.length - oldLines.length)),
  ];
}

function movedDown(line: PlanDiffLine, by: number): PlanDiffLine {
  return {
    ...line,
    ...("oldLineNo" in line && { oldLineNo: line.oldLineNo + by }),
    ...("newLineNo" in line && { newLineNo: line.newLineNo + by }),
  };
}

function comparePlaces(oldLines: readonly string[], newLines: readonly string[]): PlanDiffLine[] {
  return Array.from({ length: Math.max(oldLines.length, newLines.length) }, (_, index): PlanDiffLine[] => {
    const [before, after, lineNo] = [oldLines[index], newLines[index], index + 1];
    if (before !== undefined && before === after) return [{ type: "unchanged", text: before, oldLineNo: lineNo, newLineNo: lineNo }];
    return [
      ...(before === undefined ? [] : [{ type: "removed", text: before, oldLineNo: lineNo } as const]),
      ...(after === undefined ? [] : [{ type: "added", text: after, newLineNo: lineNo } as const]),
    ];
  }).flat();
}

function compareSequences(oldLines: readonly string[], newLines: readonly string[]): PlanDiffLine[] {
  const commonFrom = tableOfCommonLengths(oldLines, newLines);
  const lines: PlanDiffLine[] = [];
  let [before, after] = [0, 0];
  while (before < oldLines.length || after < newLines.length) {
    const [oldLine, newLine] = [oldLines[before], newLines[after]];
    if (oldLine !== undefined && oldLine === newLine) {
      lines.push({ type: "unchanged", text: oldLine, oldLineNo: ++before, newLineNo: ++after });
    } else if (oldLine !== undefined && (newLine === undefined || commonFrom(before + 1, after) >= commonFrom(before, after + 1))) {
      lines.push({ type: "removed", text: oldLine, oldLineNo: ++before });
    } else {
      lines.push({ type: "added", text: newLine ?? "", newLineNo: ++after });
    }
  }
  return lines;
}

/** How many lines both texts have in common, in their order, from a place in each to the ends. */
function tableOfCommonLengths(oldLines: readonly string[], newLines: readonly string[]) {
  const width = newLines.length + 1;
  const cells = new Uint16Array((oldLines.length + 1) * width);
  const lengthAt = (before: number, after: number) => cells[before * width + after] ?? 0;
  for (let before = oldLines.length - 1; before >= 0; before -= 1) {
    for (let after = newLines.length - 1; after >= 0; after -= 1) {
      cells[before * width + after] =
        oldLines[before] === newLines[after]
          ? lengthAt(before + 1, after + 1) + 1
          : Math.max(lengthAt(before + 1, after), lengthAt(before, after + 1));
    }
  }
  return lengthAt;
}
