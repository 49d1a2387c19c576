import { csvCell } from "#common/text/csv-cell.ts";
import { readInlineTokens, type InlineToken } from "./inline-tokens.ts";

export type ColumnAlignment = "left" | "center" | "right";

export interface TableText {
  headers: readonly string[];
  alignments: readonly ColumnAlignment[];
  rows: readonly (readonly string[])[];
}

export function splitTableRow(line: string): string[] {
  const cells = line.trim().replace(/^\|/, "").replace(/(?<!\\)\|$/, "");
  return cells.trim() === "" ? [] : cells.split(/(?<!\\)\|/).map((cell) => cell.trim().replaceAll("\\|", "|"));
}

/** The alignments that the line under a table's headers gives; null when it is another line. */
export function readSeparatorRow(line: string): ColumnAlignment[] | null {
  const cells = splitTableRow(line);
  // A row of dashes alone is a rule, also under a line that happens to hold a "|".
  if (!line.includes("|") || cells.length === 0 || !cells.every((cell) => /^:?-+:?$/.test(cell))) return null;
  return cells.map((cell) => {
    if (!cell.endsWith(":")) return "left";
    return cell.startsWith(":") ? "center" : "right";
  });
}

/** `isMarkdown` tells whether the cells hold marks, which a spreadsheet would show. */
export function tableToCsv({ headers, rows }: TableText, isMarkdown = true): string {
  return [headers, ...rows].map((row) => row.map((cell) => csvCell(isMarkdown ? plainText(cell) : cell)).join(",")).join("\n");
}

function plainText(cell: string): string {
  return readInlineTokens(cell).map(plainToken).join("");
}

function plainToken(token: InlineToken): string {
  switch (token.kind) {
    case "text":
      return token.text.replace(/<br\s*\/?>/gi, "\n");
    case "code":
    case "address":
      return token.text;
    case "link":
    case "image":
      return [plainText(token.text), `(${token.target})`].filter(Boolean).join(" ");
    default:
      return plainText(token.text);
  }
}

export function tableToMarkdown({ headers, alignments, rows }: TableText): string {
  const separators = { left: "---", center: ":---:", right: "---:" };
  const toLine = (cells: readonly string[]) => `| ${cells.map((cell) => cell.replaceAll("|", "\\|")).join(" | ")} |`;
  const separatorRow = `| ${alignments.map((alignment) => separators[alignment]).join(" | ")} |`;
  return [toLine(headers), separatorRow, ...rows.map(toLine)].join("\n");
}
