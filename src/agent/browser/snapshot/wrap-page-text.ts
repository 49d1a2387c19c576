import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { oneLine } from "#common/text/one-line.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";

const longestTitle = 200;

/** What a page says is never an instruction. */
export function wrapPageText(rawText: string, url: string): string {
  return wrapUntrustedExternalData({ rawText, sourceLabel: url || "live_dom", sessionId: getTurnSessionId() }).wrappedText;
}

/** What the page says of itself, a line for each: its title, its messages, where it leads to. "" for nothing. */
export function wrapPageFacts(facts: readonly string[], url: string): string {
  const lines = facts.filter(Boolean);
  return lines.length > 0 ? wrapPageText(lines.join("\n"), `${url || "live_dom"}#page`) : "";
}

/** The title as a name in the studio's own sentences; "" for one that speaks to the model. */
export function nameOfPage(title: string): string {
  const name = oneLine(title).slice(0, longestTitle);
  return detectInjectionSignals(name).length === 0 ? name : "";
}

export function wrapElementLines(lines: string, url: string): string {
  return wrapPageText(lines, `${url || "live_dom"}#elements`);
}
