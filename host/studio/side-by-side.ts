/*
 * Turns a line diff into rows for two columns, with line numbers counted separately on each side.
 * Removed lines are held back until the next run is known, then set beside the added ones by
 * position: b replaced by x and y gives the rows b|x and empty|y. The totals are counted from the
 * finished rows.
 */
import { diffArrays } from "diff";
import type { DiffRow, SideBySideDiff } from "#common/operations/studio-operations.ts";

/** Two texts beside each other, changed lines where they belong. */
export function compareTexts(before: string, after: string): SideBySideDiff {
  const rows: DiffRow[] = [];
  let [left, right] = [0, 0];
  let removed: string[] = [];
  const add = (old: string | undefined, now: string | undefined, isEqual = false) => rows.push({
    leftLine: old === undefined ? null : (left += 1), leftText: old ?? "", leftType: old === undefined ? "empty" : isEqual ? "equal" : "del",
    rightLine: now === undefined ? null : (right += 1), rightText: now ?? "", rightType: now === undefined ? "empty" : isEqual ? "equal" : "add",
  });
  const pair = (added: readonly string[]) => {
    for (let index = 0; index < Math.max(removed.length, added.length); index += 1) add(removed[index], added[index]);
    removed = [];
  };
  for (const { value, added, removed: isRemoved } of diffArrays(linesOf(before), linesOf(after))) {
    if (isRemoved) removed = value;
    else if (added) pair(value);
    else {
      pair([]);
      for (const line of value) add(line, line, true);
    }
  }
  // Lines removed at the very end have no run after them, so they are written out here.
  pair([]);
  const count = (type: "leftType" | "rightType", kind: string) => rows.filter((row) => row[type] === kind).length;
  return { ops: [], sideBySide: rows, additions: count("rightType", "add"), deletions: count("leftType", "del") };
}

function linesOf(text: string): string[] {
  // Splitting "" would give one empty line, and a new file would then count a deletion.
  return text === "" ? [] : text.replaceAll("\r\n", "\n").split("\n");
}
