import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";

/** What a page says is never an instruction. */
export function wrapPageText(rawText: string, url: string): string {
  return wrapUntrustedExternalData({ rawText, sourceLabel: url || "live_dom", sessionId: getTurnSessionId() }).wrappedText;
}

export function wrapElementLines(lines: string, url: string): string {
  return wrapPageText(lines, `${url || "live_dom"}#elements`);
}
