import type { LiveElementProbe } from "#projects/director/element-fingerprint.ts";
import type { PageWorld } from "./page-world.ts";

/** Runs in the page: what it says of a numbered element now; null when no reading of it gave that number. */
export async function probeElement(id: string): Promise<LiveElementProbe | null> {
  const { __vyraElementMap: map, daravorKit: kit, daravorNeighbours, daravorNumbers, daravorRecords: records } = globalThis as PageWorld;
  const element = [id, id.toUpperCase(), id.toLowerCase()].map((form) => map?.get(form)).find(Boolean);
  if (!element || !kit || !records) return null;
  // A list that has moved on may show another row's button in the same place, with the same name.
  const neighbour = daravorNeighbours?.get(id);
  const isSameRow = !neighbour || (neighbour.around.isConnected && kit.lastingWords(neighbour.around) === neighbour.words);
  const words = daravorNumbers?.get(element)?.words ?? [];
  const [wordsNow = []] = words.length > 0 ? records.wordsAround([{ element, isInRow: neighbour !== undefined }]) : [];
  const isSameRecord = words.length === 0 || !records.areOthers(element, words, wordsNow);
  const described = kit.describe(element);
  const [before] = JSON.parse(daravorNumbers?.get(element)?.identity ?? "[]") as (typeof described)[];
  /** "Inbox 3" is "Inbox 4" a moment later. Anything else with a number in its name may have become another thing. */
  const hasOnlyCounted = () => {
    const counts = [...element.querySelectorAll("*")].filter((part) => /^\s*\(?\d+\+?\)?\s*$/.test(part.textContent ?? ""));
    const isCount = (part: Element) => {
      const { backgroundColor, borderRadius } = getComputedStyle(part);
      return borderRadius !== "0px" && !/^rgba\(.*, 0\)$/.test(backgroundColor);
    };
    const leadsToSame = /^(?!#|javascript:)./i.test(described.href) && before?.href === described.href;
    const withoutNumbers = [before?.label, described.label].map((label) => label?.replace(/\d+/g, ""));
    return withoutNumbers[0] === withoutNumbers[1] && (leadsToSame || counts.some(isCount));
  };
  /** "Log out 09:58", which runs on by itself. A time to book stands still. */
  const haveOnlyClocksMoved = async () => {
    const time = /\d+(?::\d\d)+/g;
    if (before?.label?.replace(time, "") !== described.label?.replace(time, "")) return false;
    await new Promise((resolve) => setTimeout(resolve, 1100));
    const [then = [], now = [], later = []] = [before?.label, described.label, kit.describe(element).label].map((label) => label?.match(time) ?? []);
    return then.every((shown, index) => shown === now[index] || now[index] !== later[index]);
  };
  const label = before && before.label !== described.label && (hasOnlyCounted() || (await haveOnlyClocksMoved())) ? before.label : described.label;
  return { ...described, label, isConnected: element.isConnected && isSameRow && isSameRecord, liveUrl: location.href };
}
