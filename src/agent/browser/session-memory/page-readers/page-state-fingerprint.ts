/*
 * Condenses what can be observed of a page into one labelled string, so that two states can be
 * compared with a plain equality check. Parts that are empty are left out. Some are shortened, so
 * a change beyond those limits goes unseen.
 */
import { oneLine } from "#common/text/one-line.ts";

interface PageState {
  url: string;
  urlHash?: string;
  activeSubTabs: readonly string[];
  activeAlerts: readonly string[];
  /** Never the values themselves. */
  inputValueLengths: readonly { id: string; valueLength: number; valueSig?: string }[];
  focusedElement?: { id: string; valueLength: number } | null;
  elementsCount: number;
  /** Counts the changes of the clipboard. */
  clipboardDeltaSeq?: number;
  bodyText: string;
}

const excerptLength = 380;

/** Tells one state of a page from the next: two equal ones mean that nothing has changed. */
export function buildPageStateFingerprint(page: PageState): string {
  const { focusedElement: focused, clipboardDeltaSeq = 0 } = page;
  const hash = page.urlHash?.trim();
  // Sorted and in lower case, so a mere change of order or capitals doesn't count as a new state.
  const tabs = page.activeSubTabs.map((tab) => oneLine(tab).toLowerCase()).filter(Boolean).sort();
  // Inputs after the 24th are ignored.
  const inputs = page.inputValueLengths.slice(0, 24)
    .map(({ id, valueLength, valueSig }) => `${id}:${valueLength}${valueSig ? `:${valueSig}` : ""}`);
  const alerts = page.activeAlerts.map((alert) => oneLine(alert).slice(0, 80)).filter(Boolean);
  // Only the first and last 380 characters count. In a text of 1,000, a change between them shows
  // only if another part changes too.
  const body = oneLine(page.bodyText);
  return [
    `u=${page.url.trim()}`,
    hash && `h=${hash}`,
    tabs.length > 0 && `tab=${tabs.join(",")}`,
    `n=${page.elementsCount}`,
    inputs.length > 0 && `in=${inputs.join(",")}`,
    focused && `foc=${focused.id}:${focused.valueLength}`,
    alerts.length > 0 && `al=${alerts.join("|")}`,
    clipboardDeltaSeq > 0 && `clip=${clipboardDeltaSeq}`,
    `bh=${body.slice(0, excerptLength)}`,
    body.length > excerptLength && `bt=${body.slice(-excerptLength)}`,
  ].filter(Boolean).join("|");
}
