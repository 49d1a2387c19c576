import type { LiveElementProbe } from "#projects/director/element-fingerprint.ts";
import type { PageWorld } from "./page-world.ts";

/** Runs in the page: what it says of a numbered element now; null when no reading of it gave that number. */
export function probeElement(id: string): LiveElementProbe | null {
  const { __vyraElementMap: map, daravorKit: kit, daravorNeighbours, daravorNumbers, daravorRecords: records } = globalThis as PageWorld;
  const element = [id, id.toUpperCase(), id.toLowerCase()].map((form) => map?.get(form)).find(Boolean);
  if (!element || !kit || !records) return null;
  // A list that has moved on may show another row's button in the same place, with the same name.
  const neighbour = daravorNeighbours?.get(id);
  const isSameRow = !neighbour || (neighbour.around.isConnected && kit.lastingWords(neighbour.around) === neighbour.words);
  const words = daravorNumbers?.get(element)?.words ?? [];
  const [wordsNow = []] = words.length > 0 ? records.wordsAround([{ element, isInRow: neighbour !== undefined }]) : [];
  const isSameRecord = words.length === 0 || !records.areOthers(element, words, wordsNow);
  return { ...kit.describe(element), isConnected: element.isConnected && isSameRow && isSameRecord, liveUrl: location.href };
}
