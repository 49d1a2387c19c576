/*
 * Draws a diff as a table with the old text on the left and the new on the right. Rows far from a
 * change are filtered out first and the rest is cut to a limit, until the button below shows
 * everything.
 */
import type { DiffRow, SideBySideDiff } from "#common/operations/studio-operations.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useState } from "react";
import { highlightCodeLine } from "../code/highlight-code-line.tsx";

const linesAround = 3;
const shownAtFirst = 400;

/** Two texts beside each other. Long stretches without a change are left out. */
export function SideBySide({ diff: { sideBySide } }: { diff: SideBySideDiff }) {
  const [isWhole, setIsWhole] = useState(false);
  const isChanged = ({ leftType }: DiffRow) => leftType !== "equal";
  // Row 10 is kept if one of the rows 7 to 13 is changed. Math.max is needed near the top: for row
  // 1 the start would be -2, which slice counts from the end.
  const near = sideBySide.map((_, index) => sideBySide.slice(Math.max(0, index - linesAround), index + linesAround + 1).some(isChanged));
  // The limit counts the rows that are left after filtering. An undefined end makes slice take
  // them all.
  const rows = sideBySide.filter((_, index) => isWhole || near[index]).slice(0, isWhole ? undefined : shownAtFirst);
  return (
    <div className="mt-2 overflow-auto rounded-control border border-line bg-window font-mono text-label text-strong">
      <table className="w-full table-fixed">
        <tbody>
          {rows.map((row, index) => (
            <tr key={index}>
              <Side line={row.leftLine} text={row.leftText} tone={row.leftType === "del" ? "failed" : undefined} />
              <Side line={row.rightLine} text={row.rightText} tone={row.rightType === "add" ? "done" : undefined} />
            </tr>
          ))}
        </tbody>
      </table>
      {rows.length < sideBySide.length && <Button kind="quiet" size="small" onClick={() => setIsWhole(true)}>Show all {sideBySide.length} lines</Button>}
    </div>
  );
}

/**
 * A null line means that this side has nothing in the row, so the cell stays empty.
 */
function Side({ line, text, tone }: { line: number | null; text: string; tone: "done" | "failed" | undefined }) {
  return (
    <td data-tone={tone} className="w-1/2 border-r border-line px-2 align-top whitespace-pre-wrap wrap-anywhere last:border-r-0 data-tone:bg-tone/10">
      <span className="mr-2 inline-block w-8 text-right text-faint select-none">{line}</span>
      {line !== null && highlightCodeLine(text)}
    </td>
  );
}
