import type { ReactNode } from "react";
import { Button } from "../../kit/controls/Button.tsx";
import { useCopyFeedback } from "../../kit/controls/use-copy-feedback.ts";
import { tableToCsv, tableToMarkdown, type TableText } from "./table-text.ts";

const alignmentLook = { left: "text-left", center: "text-center", right: "text-right" };

export function MarkdownTable({ renderInline, ...table }: TableText & { renderInline: (text: string) => ReactNode }) {
  const { headers, alignments, rows } = table;
  const lookOf = (column: number) => alignmentLook[alignments[column] ?? "left"];
  return (
    <figure className="min-w-0 text-control overflow-hidden rounded-control border border-line">
      <figcaption className="flex items-center border-b border-line bg-raised py-0.5 pr-0.5 pl-3 text-label text-soft">
        <span className="min-w-0 flex-1 truncate tabular-nums">
          {count(rows.length, "row")} · {count(headers.length, "column")}
        </span>
        <CopyTableButton format="CSV" getText={() => tableToCsv(table)} />
        <CopyTableButton format="MD" getText={() => tableToMarkdown(table)} />
      </figcaption>
      <div className="overflow-x-auto -outline-offset-2">
        <table className="w-full border-collapse">
          <thead>
            <tr className="border-b border-line">
              {headers.map((header, column) => (
                <th key={column} scope="col" className={`px-3 py-1.5 font-semibold whitespace-nowrap ${lookOf(column)}`}>
                  {renderInline(header)}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row, index) => (
              <tr key={index} className="even:bg-raised">
                {row.map((cell, column) => (
                  <td key={column} className={`max-w-[48ch] min-w-16 px-3 py-1.5 align-top ${lookOf(column)}`}>
                    {renderInline(cell)}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </figure>
  );
}

function CopyTableButton({ format, getText }: { format: "CSV" | "MD"; getText: () => string }) {
  const { hasCopied, copy } = useCopyFeedback();
  return (
    <Button size="small" kind="quiet" onClick={() => void copy(getText())}>
      {hasCopied ? "Copied" : "Copy"} {format}
    </Button>
  );
}

function count(number: number, noun: string): string {
  return `${number} ${noun}${number === 1 ? "" : "s"}`;
}
