/*
 * Builds the system and user prompt for one search/replace edit of one file. Milestone, outline,
 * code window, library notes and blueprint go into five headed sections, followed by the last
 * attempt's compiler error where there is one. Several parts are cut to a fixed size from their
 * start, so callers must put what matters first. Nothing is stored or sent here; describeSlices
 * turns a compiler gate's slices into plain text with file and line.
 */
import type { CompilerGate, OutlineSymbol } from "#common/operations/code-edit-operations.ts";
import type { CodeBlueprint, FrameworkDoc } from "#knowledge/hive/hive-types.ts";

export interface SurgicalCoderRequest {
  taskId: string;
  /** The active project's folder, when missing. */
  cwd?: string | undefined;
  milestoneTitle: string;
  targetFilePath: string;
  acceptanceCriteria: readonly string[];
  stackLibraries?: readonly string[];
  /** The line around which the code is shown. */
  preferredCenterLine?: number | undefined;
}

interface PatchContext {
  req: SurgicalCoderRequest;
  outline: { ok: true; symbols: readonly OutlineSymbol[] } | { ok: false };
  repoGraphContext?: string;
  slicedFileContent: string;
  blueprint?: CodeBlueprint | undefined;
  docs: readonly FrameworkDoc[];
  previousCompilerError?: string;
  /**
   * Takes effect only together with previousCompilerError; without an error these lines are left
   * out.
   */
  autoSlicedCompilerLines?: string;
}

const systemPrompt = [
  "You are Vyra-Coder, an elite surgical software engineer.",
  "Return ONLY valid JSON matching this exact schema:",
  '{"action":"apply_search_replace","searchBlock":"exact existing lines","replaceBlock":"updated lines","explanation":"1 concise sentence"}',
  "Never rewrite an entire file when a targeted searchBlock/replaceBlock suffices.",
  "Preserve all existing imports, exports, and unrelated functions.",
].join("\n");

/** Asks a small model for one exact edit, with no more than it can keep in mind. */
export function buildSurgicalPatchPrompt(context: PatchContext): { systemPrompt: string; userPrompt: string; estimatedTokens: number } {
  const { req, outline, repoGraphContext = "", slicedFileContent, blueprint, docs, previousCompilerError, autoSlicedCompilerLines } = context;
  // Only the first 25 symbols are shown, in the order given. A failed outline and one without
  // symbols both end in the "(New or unindexed file)" text below.
  const symbols = outline.ok ? outline.symbols.slice(0, 25) : [];
  // Absent optional parts become empty strings, so the headings keep their place and no
  // "undefined" gets into the text.
  const userPrompt = [
    "### PILLAR 1: TARGET MILESTONE & ACCEPTANCE CRITERIA",
    `Milestone: ${req.milestoneTitle}`,
    `Target File: ${req.targetFilePath}`,
    ["Criteria:", ...req.acceptanceCriteria.map((criterion) => `- ${criterion}`)].join("\n"),
    "",
    "### PILLAR 2: AST SYMBOL MAP & 2-HOP MERKLE REPO/IPC GRAPH (~280 TOKENS)",
    symbols.map(({ kind, name, startLine, endLine }) => `- ${kind} ${name} [L${startLine}-L${endLine}]`).join("\n") || "(New or unindexed file)",
    repoGraphContext && `\n${repoGraphContext}`,
    "",
    "### PILLAR 3: SLICED TARGET CODE WINDOW (MAX 220 LINES)",
    slicedFileContent.slice(0, 4800),
    "",
    "### PILLAR 4: OPEN-SOURCE FRAMEWORK CHEAT SHEETS (llms.txt RAG)",
    docs.slice(0, 2).map(({ libraryName, versionTag, compactMarkdown }) => `[${libraryName} ${versionTag}]:\n${compactMarkdown}`).join("\n\n"),
    "",
    "### PILLAR 5: VERIFIED HIVE CODE BLUEPRINT",
    blueprint ? `[Verified Golden Blueprint — ${blueprint.stackCategory}]:\n${blueprint.codeTemplate.slice(0, 900)}` : "",
    previousCompilerError ? describeError(previousCompilerError, autoSlicedCompilerLines) : "",
  ].join("\n");
  // Counts four characters as one token, rounded up: 4000 characters in both prompts give 1000,
  // and 4001 give 1001. It is an estimate, not a tokenizer's count.
  return { systemPrompt, userPrompt, estimatedTokens: Math.ceil((systemPrompt.length + userPrompt.length) / 4) };
}

function describeError(error: string, lines = ""): string {
  // Without lines this stays "", so the heading doesn't stand over nothing.
  const around = lines && `\n[EXACT LINES AROUND COMPILER ERROR]:\n${lines}`;
  return `\n[PREVIOUS COMPILER ERROR TO FIX IMMEDIATELY]:\n${error.slice(0, 700)}\n${around}`;
}

/** The lines around each error, as the next attempt gets them. */
export function describeSlices(slices: CompilerGate["slicedContext"]): string {
  return slices.map(({ filePath, errorLine, snippet }) => `${filePath} (line ${errorLine}):\n${snippet}`).join("\n\n");
}
