import type { DraftContent } from "#conversation/session/composer-draft.ts";
import type { ContextPill } from "#conversation/session/context-pill.ts";

/** The text that the chat shows of a message; "" when there is nothing to send. */
export function messageText({ text, attachments, pills }: DraftContent): string {
  if (text.trim()) return text.trim();
  if (attachments.length > 0) {
    return `Please analyze the attached ${attachments.map(({ kind, name }) => `${kind} (${name})`).join(", ")}.`;
  }
  const aboutDiagnostics = pills.find(({ defaultPrompt }) => defaultPrompt)?.defaultPrompt;
  if (aboutDiagnostics) return aboutDiagnostics;
  return pills.length > 0 ? `Analyze ${pills.map(({ token }) => token).join(", ")}.` : "";
}

/** What the chat lists under the message, folded. */
export function pillSteps(pills: readonly ContextPill[]): string[] {
  return pills.flatMap(({ stepLines = [], token }) => (stepLines.length > 0 ? stepLines : [`📎 Attached ${token}`]));
}
