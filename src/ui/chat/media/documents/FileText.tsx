/*
 * Chooses how the loaded beginning of a file is shown. The content is looked at first, for files
 * that are binary or blank, and only then the ending of the name, which leads to a table, to
 * Markdown or to plain lines. Where the text or the list of lines was cut, tables and plain text
 * say so.
 */
import { useMemo } from "react";
import { MarkdownTable } from "../../markdown/MarkdownTable.tsx";
import { MarkdownView } from "../../markdown/MarkdownView.tsx";
import { parseCsvPreview } from "../csv-preview.ts";
import { openWebLink } from "../web-link-opener.ts";
import { DocumentNote } from "./DocumentNote.tsx";
import type { FileBeginning } from "./use-file-text.ts";

const mostLines = 5000;

/** A table as a table, Markdown as it is meant, every other text as it stands. */
export function FileText({ file, fileName }: { file: FileBeginning; fileName: string }) {
  const { text, isWhole } = file;
  // A NUL character is taken as the sign of a binary file, whatever its name says, so this comes
  // before the name is asked.
  if (text.includes("\0")) return <DocumentNote>This file holds no text. Download it to open it in its own program.</DocumentNote>;
  if (!text.trim()) return <DocumentNote>This file is empty.</DocumentNote>;
  if (isTable(fileName)) return <TableText file={file} />;
  // Without cards of its own: a document that links to itself would never end.
  if (/\.md$/i.test(fileName)) return <MarkdownView content={text} onOpenWebUrl={openWebLink} />;
  const lines = text.split("\n", mostLines);
  return (
    <pre className="font-mono text-code wrap-anywhere whitespace-pre-wrap">
      {lines.join("\n")}
      {(!isWhole || lines.length === mostLines) && "\n…"}
    </pre>
  );
}

function TableText({ file: { text, isWhole } }: { file: FileBeginning }) {
  // Rows are fitted to the headers: under three headers the row "1, 2" gets an empty third cell,
  // and a fourth cell would be dropped. Infinity lifts the parser's usual limit of 30 rows.
  // Parsing is repeated only when the text changes.
  const table = useMemo(() => {
    const [headers = [], ...rows] = parseCsvPreview(text, Infinity);
    return {
      headers,
      alignments: headers.map(() => "left" as const),
      rows: rows.map((row) => headers.map((_, column) => row[column] ?? "")),
    };
  }, [text]);
  return (
    <>
      {!isWhole && <p className="pb-2 text-soft">This is the beginning of a large table. Download it to see the rest.</p>}
      <MarkdownTable {...table} />
    </>
  );
}

export function isTable(fileName: string): boolean {
  return /\.(?:csv|tsv)$/i.test(fileName);
}
