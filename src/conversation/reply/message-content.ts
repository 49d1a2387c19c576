import { counted } from "#common/text/counted.ts";
import { foldBlankLines } from "#common/text/fold-blank-lines.ts";
import { extractCompilerLines } from "./compiler-lines.ts";
import { diagnosticIcon, summarizeDiagnostics, type DiagnosticEntry } from "./diagnostics.ts";
import { extractMarkerJson } from "./editor-markers.ts";
import { unpackContextPills } from "./pill-block.ts";

/** They turn the order in which words are shown: a question could say the opposite of what stands in it. */
const turningSigns = /[\u202a-\u202e\u2066-\u2069]/g;

type Role = "user" | "assistant";

export interface PreparedMessageContent {
  visibleContent: string;
  /** What the model was given besides, one line each; folded behind the pill. */
  backgroundSteps: string[];
  /** "" without background steps. */
  pillSummaryLabel: string;
  hasDiagnostics: boolean;
}

/** Separates what the owner should read of a message from what was attached for the model. */
export function prepareMessageContent(
  content: string, givenSteps: readonly (string | null | undefined)[] = [], role: Role = "assistant",
): PreparedMessageContent {
  const sentSteps = givenSteps.flatMap((step) => step?.trim() || []);
  const { cleanedText, contextSteps } = unpackContextPills(content.replace(turningSigns, ""));
  const markers = extractMarkerJson(cleanedText);
  const output = extractCompilerLines(markers.cleanedText);
  const diagnostics = [...markers.extractedEntries, ...output.extractedEntries];

  const diagnosticSteps = diagnostics.map(({ stepLine }) => `${diagnosticIcon} ${stepLine}`);
  const backgroundSteps = [...new Set([...sentSteps, ...contextSteps, ...diagnosticSteps])];
  const hasDiagnostics = content.trim() !== "" && (diagnostics.length > 0 || backgroundSteps.some(isDiagnosticStep));
  const visibleText = foldBlankLines(output.cleanedText).trim();
  return {
    visibleContent: visibleText || standInText(diagnostics, contextSteps, role),
    backgroundSteps,
    pillSummaryLabel: pillLabel(),
    hasDiagnostics,
  };

  function pillLabel(): string {
    if (backgroundSteps.length === 0) return "";
    if (diagnostics.length > 0 && sentSteps.length > 0) {
      return `⚡ ${counted(sentSteps.length, "step")} • ${diagnosticIcon} ${counted(diagnostics.length, "diagnostic")}`;
    }
    if (diagnostics.length > 0 && contextSteps.length === 0) return summarizeDiagnostics(diagnostics).summaryLabel;
    if (hasDiagnostics && sentSteps.length > 0 && role === "user") {
      return `${diagnosticIcon} ${counted(backgroundSteps.length, "diagnostic item")}`;
    }
    return `⚡ ${counted(backgroundSteps.length, "background step")}`;
  }
}

function isDiagnosticStep(step: string): boolean {
  return step.startsWith(diagnosticIcon) || /\bTS\d{4,5}\b/.test(step);
}

/** For a message that was nothing but attachments. */
function standInText(diagnostics: DiagnosticEntry[], contextSteps: string[], role: Role): string {
  if (diagnostics.length > 0) {
    const { defaultUserPrompt, summaryLabel } = summarizeDiagnostics(diagnostics);
    return role === "user" ? defaultUserPrompt : `Captured ${summaryLabel.slice(diagnosticIcon.length).trimStart()}`;
  }
  const isAttachedOnly = role === "user" && contextSteps.length > 0;
  return isAttachedOnly ? `Analyze ${counted(contextSteps.length, "attached context item")}.` : "";
}
