import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { escapeOutsideText, wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";

/** What a program printed or a file holds, for the model. It may have been written by anybody. */
export function asOutsideOutput(text: string, sourceLabel: string): string {
  const rawText = middleCut(text, { head: 24_000, tail: 16_000 });
  if (detectInjectionSignals(rawText).length === 0) return escapeOutsideText(rawText);
  return wrapUntrustedExternalData({ rawText, sourceLabel, sessionId: getTurnSessionId() }).wrappedText;
}
