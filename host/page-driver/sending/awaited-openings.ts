import { parseWebAddress } from "#common/net/address.ts";
import { nameOf } from "./request-news.ts";
import type { SendingHold } from "./sending-hold.ts";

/** By address, the page that is held for a step which opens it, perhaps in another tab. */
const awaited = new Map<string, SendingHold>();

export function awaitOpening(address: string, hold: SendingHold): void {
  awaited.set(keyOf(address), hold);
}

export function holdThatOpens(address: string): SendingHold | undefined {
  return awaited.get(keyOf(address));
}

export function isAwaited(address: string): boolean {
  return awaited.has(keyOf(address));
}

/** Whoever opens that address now does it for another reason. */
export function forgetOpenings(hold: SendingHold): void {
  for (const [address, opener] of awaited) if (opener === hold) awaited.delete(address);
}

function keyOf(address: string): string {
  return nameOf(parseWebAddress(address)?.href ?? address);
}
