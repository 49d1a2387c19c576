import { decoded } from "#common/text/decoded.ts";

export interface DiagnosticEntry {
  fileBasename: string;
  filePath: string;
  /** Who reported it: "typescript", "markdownlint", "linter" or what an editor says. */
  owner: string;
  code?: string;
  line: number;
  column: number;
  severityLabel: "error" | "warning" | "info";
  message: string;
  /** The whole entry as one line for the owner. */
  stepLine: string;
}

export interface DiagnosticsSummary {
  pillToken: string;
  summaryLabel: string;
  defaultUserPrompt: string;
}

export const diagnosticIcon = "🛠️";

export function makeDiagnostic(
  facts: Omit<DiagnosticEntry, "filePath" | "fileBasename" | "stepLine">, path: string, tag: string,
): DiagnosticEntry {
  const filePath = pathFromEditor(path);
  const fileBasename = filePath.split(/[\\/]/).findLast(Boolean) ?? filePath;
  const stepLine = `${fileBasename}:${facts.line}:${facts.column} — [${tag}] ${facts.message}`;
  return { ...facts, filePath, fileBasename, stepLine };
}

/** Editors write "file:///c%3A/app/a.ts" or "/c:/app/a.ts" for c:/app/a.ts. */
function pathFromEditor(path: string): string {
  const trimmed = path.trim();
  const local = /^file:/i.test(trimmed) ? decoded(trimmed.replace(/^file:(?:\/\/(?:localhost)?(?=\/))?/i, "")) : trimmed;
  return local.replace(/^\/(?=[a-z]:)/i, "");
}

export function summarizeDiagnostics(entries: DiagnosticEntry[]): DiagnosticsSummary {
  const files = [...new Set(entries.map(({ fileBasename }) => fileBasename))];
  const filesText = files.length === 1
    ? files[0]
    : `${files.length} files (${files.slice(0, 2).join(", ")}${files.length > 2 ? ", ..." : ""})`;
  const gravest = (["error", "warning"] as const).find((label) => entries.some(({ severityLabel }) => severityLabel === label));
  const subject = `${entries.length} ${gravest ?? "info"} ${entries.length === 1 ? "diagnostic" : "diagnostics"}`;
  return {
    pillToken: `@diagnostics:${files[0] ?? "workspace"} (${entries.length})`,
    summaryLabel: `${diagnosticIcon} ${subject} (${filesText})`,
    defaultUserPrompt: `Fix ${subject} in ${filesText}`,
  };
}
