import type { LiveElementProbe } from "#projects/director/element-fingerprint.ts";
import { numbered } from "./found.ts";
import { describe, type ElementDescription } from "./names.ts";
import { identityOf, type Identity } from "./numbers.ts";
import { lastingWordsAround } from "./panes.ts";
import { areOthers, wordsAround } from "./records.ts";

/** What the page says of a numbered element now; null when no reading of it gave that number. */
export async function probeElement(id: string): Promise<LiveElementProbe | null> {
  const element = [id, id.toUpperCase(), id.toLowerCase()].map((form) => numbered().get(form)).find(Boolean);
  if (!element) return null;
  const known = identityOf(element);
  const described = describe(element);
  const [before] = JSON.parse(known?.identity ?? "[]") as (ElementDescription | undefined)[];
  const isKept = before !== undefined && before.label !== described.label && (hasOnlyCounted(element, before, described) || (await haveOnlyClocksMoved(element, before)));
  const isSame = element.isConnected && isInSameRow(element, known) && isInSameRecord(element, known);
  return { ...described, label: isKept ? before.label : described.label, isConnected: isSame, liveUrl: location.href };
}

/** A list that has moved on may show another row's button in the same place, with the same name. */
function isInSameRow(element: Element, known: Identity | undefined): boolean {
  return !known?.row || (known.row.around.isConnected && lastingWordsAround(known.row.around, element) === known.row.words);
}

function isInSameRecord(element: Element, known: Identity | undefined): boolean {
  if (!known || known.words.length === 0) return true;
  const [now = []] = wordsAround([{ element, isInRow: known.row !== null }]);
  return !areOthers(element, known.words, now);
}

/** "Inbox 3" is "Inbox 4" a moment later. Anything else with a number in its name may have become another thing. */
function hasOnlyCounted(element: Element, before: ElementDescription, now: ElementDescription): boolean {
  const counts = [...element.querySelectorAll("*")].filter((part) => /^\s*\(?\d+\+?\)?\s*$/.test(part.textContent ?? ""));
  const isCount = (part: Element) => {
    const { backgroundColor, borderRadius } = getComputedStyle(part);
    return borderRadius !== "0px" && !/^rgba\(.*, 0\)$/.test(backgroundColor);
  };
  const leadsToSame = /^(?!#|javascript:)./i.test(now.href) && before.href === now.href;
  return before.label.replace(/\d+/g, "") === now.label.replace(/\d+/g, "") && (leadsToSame || counts.some(isCount));
}

/** "Log out 09:58", which runs on by itself. A time to book stands still. */
async function haveOnlyClocksMoved(element: Element, before: ElementDescription): Promise<boolean> {
  const time = /\d+(?::\d\d)+/g;
  const { label } = describe(element);
  if (before.label.replace(time, "") !== label.replace(time, "")) return false;
  await new Promise((resolve) => setTimeout(resolve, 1100));
  const [then = [], now = [], later = []] = [before.label, label, describe(element).label].map((text) => text.match(time) ?? []);
  return then.every((shown, index) => shown === now[index] || now[index] !== later[index]);
}
