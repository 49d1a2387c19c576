/*
 * Draws a table with a bar for copying it, and holds back the rows beyond a limit that grows by
 * click. The same headers, alignments and rows feed both the drawing and the copies, so a copy
 * doesn't depend on how many rows are on screen. Rows are memoised by their content, which keeps a
 * growing table cheap to redraw.
 */
import { memo, useState, type CSSProperties, type ReactNode } from "react";
import { counted } from "#common/text/counted.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useCopyFeedback } from "../../kit/controls/use-copy-feedback.ts";
import { tableToHtml } from "./markdown-to-html.ts";
import { scrollsByKeyboard } from "./scrolls-by-keyboard.ts";
import { tableToCsv, tableToMarkdown, type TableText } from "./table-text.ts";

/** Thousands of rows would hold up the whole chat; the copies have all of them. */
const rowsAtFirst = 100;
const rowsAtATime = 500;

/** A date, a price or a phone number in two lines is hard to read; longer texts may wrap. */
const shortCell = 18;
/** The table rather scrolls sideways than that a text stands in it word under word. */
const narrowestText = 20;

/**
 * The left look is "start", which follows the direction of the table: with text that runs from
 * right to left, such a column stands at the right.
 */
const alignmentLook = { left: "text-start", center: "text-center", right: "text-right" };

interface MarkdownTableProps extends TableText {
  /** Missing where the cells hold no Markdown. */
  renderInline?: (text: string) => ReactNode;
}

export function MarkdownTable({ renderInline, ...table }: MarkdownTableProps) {
  const { headers, alignments, rows } = table;
  // The renderer doubles as the sign that cells hold Markdown, and the CSV and HTML copies are
  // told so. Without it, cells are shown as they are.
  const isMarkdown = renderInline !== undefined;
  const [mostRows, setMostRows] = useState(rowsAtFirst);
  // With 1250 rows, 100 are drawn and 1150 hidden, so the button offers 500. After two clicks 1100
  // are drawn and it offers the last 150; a third raises the limit to 1600, and the lower bound of
  // 0 removes the button.
  const hiddenCount = Math.max(0, rows.length - mostRows);
  return (
    <figure className="min-w-0 text-control overflow-hidden rounded-control border border-line">
      <figcaption className="flex select-none items-center border-b border-line bg-raised py-0.5 pr-0.5 pl-3 text-label text-soft">
        <span className="min-w-0 flex-1 truncate tabular-nums">
          {counted(rows.length, "row")} · {counted(headers.length, "column")}
        </span>
        {/* A spreadsheet would put each line of it into one cell. */}
        <CopyTableButton format="CSV" getText={() => tableToCsv(table, isMarkdown)} getHtml={() => tableToHtml(table, isMarkdown)} />
        <CopyTableButton format="MD" getText={() => tableToMarkdown(table)} />
      </figcaption>
      <div {...scrollsByKeyboard} className="overflow-x-auto -outline-offset-2">
        <table dir="auto" className="w-full border-collapse">
          <thead>
            <tr className="border-b border-line">
              {headers.map((header, column) => (
                <th
                  key={column}
                  scope="col"
                  style={widthOf(header)}
                  className={`px-3 py-1.5 align-bottom font-semibold ${lookOf(alignments, column)}`}
                >
                  {renderInline?.(header) ?? header}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.slice(0, mostRows).map((cells, index) => (
              <TableRow key={index} cells={cells} alignments={alignments} renderInline={renderInline} />
            ))}
          </tbody>
        </table>
      </div>
      {hiddenCount > 0 && (
        <div className="border-t border-line p-1 text-center">
          <Button size="small" kind="quiet" onClick={() => setMostRows(mostRows + rowsAtATime)}>
            Show {counted(Math.min(hiddenCount, rowsAtATime), "more row")}
          </Button>
        </div>
      )}
    </figure>
  );
}

type TableRowProps = Pick<MarkdownTableProps, "alignments" | "renderInline"> & { cells: readonly string[] };

/** While a table streams in, only its new rows are drawn. */
const TableRow = memo(
  function TableRow({ cells, alignments, renderInline }: TableRowProps) {
    // A cell is drawn again only when the comparison below finds a difference. The renderer is
    // compared by identity, so a caller that passes a new function each time makes every shown row
    // draw again.
    return (
      <tr className="even:bg-raised">
        {cells.map((cell, column) => (
          <td
            key={column}
            style={widthOf(cell)}
            className={`max-w-[48ch] px-3 py-1.5 align-top wrap-anywhere ${lookOf(alignments, column)}`}
          >
            {renderInline?.(cell) ?? cell}
          </td>
        ))}
      </tr>
    );
  },
  (previous, next) =>
    previous.renderInline === next.renderInline &&
    isSameList(previous.cells, next.cells) &&
    isSameList(previous.alignments, next.alignments),
);

function isSameList(one: readonly string[], other: readonly string[]): boolean {
  // The lengths are compared first, as otherwise a list would equal a longer one that begins with
  // the same texts.
  return one.length === other.length && one.every((text, index) => text === other[index]);
}

function widthOf(text: string): CSSProperties {
  // Counts the characters as written, Markdown marks included. "1,250.00 EUR" has 12 and stays in
  // one line, as does a text of exactly 18; from 19 on the cell may wrap but keeps a width of at
  // least 20ch.
  return text.length > shortCell ? { minWidth: `${narrowestText}ch` } : { whiteSpace: "nowrap" };
}

function lookOf(alignments: TableText["alignments"], column: number): string {
  // A column beyond the end of the alignments, or one without an entry, counts as left.
  return alignmentLook[alignments[column] ?? "left"];
}

/**
 * Takes functions instead of texts, so that a long table is converted at the click and not at each
 * drawing.
 */
function CopyTableButton({ format, getText, getHtml }: { format: "CSV" | "MD"; getText: () => string; getHtml?: () => string }) {
  const { hasCopied, copy } = useCopyFeedback();
  return (
    <Button size="small" kind="quiet" onClick={() => void copy(getText(), getHtml?.())}>
      {hasCopied ? "Copied" : "Copy"} {format}
    </Button>
  );
}
