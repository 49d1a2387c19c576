import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { diagnosticIcon } from "#conversation/reply/diagnostics.ts";
import { detectPastedDiagnostics } from "#conversation/reply/pasted-diagnostics.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import type { ContextPill } from "#conversation/session/context-pill.ts";

/** Takes pasted compiler output as one pill, without its secrets, in place of the one before. False for any other text. */
export function attachDiagnostics(pasted: string): boolean {
  const found = detectPastedDiagnostics(scrubSensitiveText(pasted).scrubbedText);
  if (!found) return false;
  const pill: ContextPill = {
    id: `diag_${Date.now()}`,
    category: "diagnostics",
    token: found.summaryLabel,
    label: found.summaryLabel,
    value: found.formattedForLlm,
    stepLines: found.stepLines.map((line) => `${diagnosticIcon} ${line}`),
    defaultPrompt: found.defaultUserPrompt,
  };
  changeDraft(({ pills }) => ({ pills: [...pills.filter(({ category }) => category !== "diagnostics"), pill] }));
  return true;
}
