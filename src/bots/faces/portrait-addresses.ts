import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** A portrait that became a file of the host, by its address there, and the name that it had before. */
const addresses = storedRecord<Record<string, string>>({ key: "daravor_portrait_addresses_v1", schema: entriesByName(z.string()), initial: {} });

/** Under its new address, the portrait keeps its expressions, its voice and its place in the library. */
export function notePortraitAddress(address: string, hash: string): void {
  if (addresses.getState()[address] !== hash) addresses.update((known) => ({ ...known, [address]: hash }));
}

export function knownHashOf(address: string): string | undefined {
  return addresses.getState()[address];
}

export function addressesOf(hash: string): string[] {
  return Object.entries(addresses.getState()).flatMap(([address, known]) => (known === hash ? [address] : []));
}
