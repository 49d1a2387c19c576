import { parseCompilerLines } from "./compiler-lines.ts";
import { summarizeDiagnostics, type DiagnosticEntry, type DiagnosticsSummary } from "./diagnostics.ts";
import { readMarkerList } from "./editor-markers.ts";

export interface PastedDiagnostics extends DiagnosticsSummary {
  entries: DiagnosticEntry[];
  formattedForLlm: string;
  stepLines: string[];
}

/** Recognises a pasted list of problems: an editor's, or what a compiler or linter printed. */
export function detectPastedDiagnostics(pasted: string | null | undefined): PastedDiagnostics | null {
  if (!pasted || pasted.length < 30) return null;
  const text = pasted.trim().replace(/^```(?:json|ts|txt|plaintext)?[^\S\n]*\n/i, "").replace(/```$/, "").trim();
  const markers = readMarkerList(text);
  const entries = markers.length > 0 ? markers : parseCompilerLines(text);
  if (entries.length === 0) return null;
  const summary = summarizeDiagnostics(entries);
  return {
    ...summary,
    entries,
    formattedForLlm: [`[@diagnostics — ${summary.summaryLabel}]:`, ...entries.map(describeForModel)].join("\n"),
    stepLines: entries.map(({ stepLine }) => stepLine),
  };
}

function describeForModel(entry: DiagnosticEntry, index: number): string {
  const { filePath, line, column, severityLabel, owner, code, message } = entry;
  const source = [severityLabel.toUpperCase(), owner, code].filter(Boolean).join(" ");
  return `${index + 1}. ${filePath}:${line}:${column} [${source}]: ${message}`;
}
