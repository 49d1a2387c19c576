/*
 * Works out which lines were removed, added or kept between two revisions of a plan. The comparing
 * functions return only a sequence of change types; diffPlanRevisions then walks both texts along
 * that sequence to add the text and line numbers. Small inputs get a full table of common lengths,
 * large ones are first cut down to the part that differs. The sequence must use up every line of
 * both texts, or the numbers would drift.
 */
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
  const [oldLines, newLines] = [linesOf(from.markdown), linesOf(to.markdown)];
  // These count the lines already used, so they serve both as the index of the next line and, once
  // raised, as its number.
  let [oldLineNo, newLineNo] = [0, 0];
  const lines = compareLines(oldLines, newLines).map((type): PlanDiffLine => {
    // The text is read before the counter goes up; with the two swapped, each added line would
    // show its successor's text.
    if (type === "added") return { type, text: newLines[newLineNo] ?? "", newLineNo: ++newLineNo };
    const text = oldLines[oldLineNo] ?? "";
    return type === "removed" ? { type, text, oldLineNo: ++oldLineNo } : { type, text, oldLineNo: ++oldLineNo, newLineNo: ++newLineNo };
  });
  return {
    fromVersion: from.version,
    toVersion: to.version,
    addedCount: lines.filter(({ type }) => type === "added").length,
    removedCount: lines.filter(({ type }) => type === "removed").length,
    lines,
  };
}

/** What became of each line, in the order in which both texts are read. */
type Changes = PlanDiffLine["type"][];

function compareLines(oldLines: readonly string[], newLines: readonly string[]): Changes {
  const isLong = oldLines.length * newLines.length > mostCells;
  return isLong ? compareLongTexts(oldLines, newLines) : compareSequences(oldLines, newLines);
}

/** Most changes touch one place: only what lies between the equal beginning and the equal end is compared. */
function compareLongTexts(oldLines: readonly string[], newLines: readonly string[]): Changes {
  const shorter = Math.min(oldLines.length, newLines.length);
  let start = 0;
  while (start < shorter && oldLines[start] === newLines[start]) start += 1;
  let end = 0;
  // The bound keeps a line from counting for both the beginning and the end. From "a" to "a\na",
  // start is 1 and shorter is 1, so end stays 0 and the second "a" comes out as added.
  while (end < shorter - start && oldLines.at(-1 - end) === newLines.at(-1 - end)) end += 1;

  const [oldMiddle, newMiddle] = [oldLines.slice(start, oldLines.length - end), newLines.slice(start, newLines.length - end)];
  // The limit is checked again, as the middle is often small enough for the exact comparison even
  // when the whole texts aren't.
  const compare = oldMiddle.length * newMiddle.length > mostCells ? comparePlaces : compareSequences;
  const unchanged = (count: number) => Array<"unchanged">(count).fill("unchanged");
  return [...unchanged(start), ...compare(oldMiddle, newMiddle), ...unchanged(end)];
}

function comparePlaces(oldLines: readonly string[], newLines: readonly string[]): Changes {
  return Array.from({ length: Math.max(oldLines.length, newLines.length) }, (_, index): Changes => {
    // Beyond the shorter text one side is undefined, which equals no line, so the rest of the
    // longer text is reported as removed or added.
    if (oldLines[index] === newLines[index]) return ["unchanged"];
    return [...(index < oldLines.length ? ["removed" as const] : []), ...(index < newLines.length ? ["added" as const] : [])];
  }).flat();
}

function compareSequences(oldLines: readonly string[], newLines: readonly string[]): Changes {
  const commonFrom = tableOfCommonLengths(oldLines, newLines);
  const changes: Changes = [];
  let [before, after] = [0, 0];
  while (before < oldLines.length || after < newLines.length) {
    // Drops the old line if that leaves at least as many common lines as skipping the new one. On
    // a tie the removal comes first: from "a, b" to "b, a" both choices leave 1, so "a" is
    // removed. Once one text is used up, only the other can move on.
    const isGone = after === newLines.length || (before < oldLines.length && commonFrom(before + 1, after) >= commonFrom(before, after + 1));
    const change = oldLines[before] === newLines[after] ? "unchanged" : isGone ? "removed" : "added";
    changes.push(change);
    if (change !== "added") before += 1;
    if (change !== "removed") after += 1;
  }
  return changes;
}

/** How many lines both texts have in common, in their order, from a place in each to the ends. */
function tableOfCommonLengths(oldLines: readonly string[], newLines: readonly string[]) {
  // One extra row and column stand for "no lines left". They keep their initial 0, so the cells at
  // the edge need no special case.
  const width = newLines.length + 1;
  const cells = new Uint16Array((oldLines.length + 1) * width);
  const lengthAt = (before: number, after: number) => cells[before * width + after] ?? 0;
  // Filled from the ends backwards, because each cell builds on the ones after it in either text.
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
