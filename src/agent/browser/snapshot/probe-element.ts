import type { LiveElementProbe } from "#projects/director/element-fingerprint.ts";
import type { PageWorld } from "./number-elements.ts";

/** Runs in the page: what it says of a numbered element now; null when no reading of it gave that number. */
export function probeElement(id: string): LiveElementProbe | null {
  const { __vyraElementMap: map, daravorDescribe: describe } = globalThis as PageWorld;
  const element = map?.get(id);
  return element && describe ? { ...describe(element), isConnected: element.isConnected, liveUrl: location.href } : null;
}
