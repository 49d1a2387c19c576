import { makeDiagnostic, type DiagnosticEntry } from "./diagnostics.ts";

/** Where a path ends in the name of a file and a position follows: "Mon 9:30 Q3 review" is no compiler's. */
const filePosition = /[./\\][a-z][\w-]*[(:]\d/i;

/**
 * "src/a.ts(3,5): error TS2322: …", "src/a.ts:3:5 - error TS2322: …", "README.md:3:1 error MD041/first-line …",
 * "app.py:3:5: F401 …". A line that begins like a list item or a quotation is somebody's prose.
 */
const compilerLine = new RegExp([
  /^(?![-*>#|`]|\d+\.\s)(?<path>(?:[a-z]:)?[^:]*?[./\\][a-z][\w-]*)/,
  /(?:\((?<line>\d+)(?:,(?<column>\d+))?\)|:(?<lineAfterColon>\d+)(?::(?<columnAfterColon>\d+))?)/,
  /\s*(?:[:-]\s*)?(?:(?<severity>error|warning|info|note|hint)\b:?\s+)?/,
  /(?<code>[\w@/-]+)(?<colon>:?)\s+(?<message>\S.*)$/,
].map((part) => part.source).join(""), "i");

/** The problems in the output of a compiler or linter; none unless every line is one, and there are two. */
export function parseCompilerLines(text: string): DiagnosticEntry[] {
  const entries: DiagnosticEntry[] = [];
  for (const line of text.split("\n")) {
    if (!line.trim()) continue;
    const entry = readCompilerLine(line);
    if (!entry) return [];
    entries.push(entry);
  }
  return entries.length >= 2 ? entries : [];
}

/** Takes compiler output out of a text: two or more such lines in a row, outside code blocks. */
export function extractCompilerLines(text: string): { cleanedText: string; extractedEntries: DiagnosticEntry[] } {
  if (!filePosition.test(text)) return { cleanedText: text, extractedEntries: [] };
  const lines = text.split("\n");
  let isCode = false;
  const entries = lines.map((line) => {
    if (line.trimStart().startsWith("```")) isCode = !isCode;
    return isCode ? null : readCompilerLine(line);
  });
  const isOutput = (index: number) => Boolean(entries[index] && (entries[index - 1] ?? entries[index + 1]));
  return {
    cleanedText: lines.filter((_, index) => !isOutput(index)).join("\n"),
    extractedEntries: entries.flatMap((entry, index) => (entry && isOutput(index) ? entry : [])),
  };
}

function readCompilerLine(text: string): DiagnosticEntry | null {
  const found = compilerLine.exec(text.trim())?.groups;
  if (!found) return null;
  const { path = "", code = "", message = "", severity, colon } = found;
  // "P/N:88123 M8 hex bolt" is an order: without a severity, linters name a column.
  const isRuleNumber = /^[A-Z]+\d/.test(code) && Boolean(severity ?? found["column"] ?? found["columnAfterColon"]);
  const isRuleName = severity && (colon || /[\d/-]/.test(code));
  if (!isRuleNumber && !isRuleName) return null;
  const facts = {
    owner: /^TS\d+/i.test(code) ? "typescript" : /^MD\d+/i.test(code) ? "markdownlint" : "linter",
    code,
    line: Number(found.line ?? found.lineAfterColon),
    column: Number(found.column ?? found.columnAfterColon ?? 1),
    severityLabel: severity?.toLowerCase() === "warning" ? "warning" as const : "error" as const,
    message,
  };
  return makeDiagnostic(facts, path, code);
}
