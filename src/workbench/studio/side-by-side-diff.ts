/*
 * Compares two texts by line number alone and doesn't look for lines that moved, so one line put
 * in at the top can make all rows after it differ. A changed line counts both as an addition and
 * as a deletion.
 */
import type { DiffRow, SideBySideDiff } from "#common/operations/studio-operations.ts";

/** Two texts line by line, each beside the one at the same place. */
export function computeSideBySideDiff(before: string, after: string): SideBySideDiff {
  const [old, now] = [linesOf(before), linesOf(after)];
  const sideBySide = Array.from({ length: Math.max(old.length, now.length) }, (_, index): DiffRow => {
    const [left, right] = [old[index], now[index]];
    const isEqual = left === right;
    return {
      leftLine: left === undefined ? null : index + 1, leftText: left ?? "", leftType: left === undefined ? "empty" : isEqual ? "equal" : "del",
      rightLine: right === undefined ? null : index + 1, rightText: right ?? "", rightType: right === undefined ? "empty" : isEqual ? "equal" : "add",
    };
  });
  return {
    ops: [],
    sideBySide,
    additions: sideBySide.filter(({ rightType }) => rightType === "add").length,
    deletions: sideBySide.filter(({ leftType }) => leftType === "del").length,
  };
}

function linesOf(text: string): string[] {
  // Splitting "" would give one empty line, and a new file would then show a deletion.
  return text === "" ? [] : text.replaceAll("\r\n", "\n").split("\n");
}
