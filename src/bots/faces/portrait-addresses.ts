import { z } from "zod";
import { isBotAssetUrl } from "#common/net/bot-files.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** A portrait that became a file of the host, by its address there, and the name that it had before. */
const addresses = storedRecord<Record<string, string>>({ key: "daravor_portrait_addresses_v1", schema: entriesByName(z.string()), initial: {} });

const mostKnownHashes = 200;
/** Portraits are long, and asked for with each drawing. */
const knownHashes = new Map<string, string>();

/** Under its new address, the portrait keeps its expressions, its voice and its place in the library. */
export function notePortraitAddress(address: string, hash: string): void {
  if (addresses.getState()[address] !== hash) addresses.update((known) => ({ ...known, [address]: hash }));
}

/** Names a portrait shortly; "" for none. */
export function computeFaceUrlHash(portrait = ""): string {
  if (!portrait) return "";
  const earlier = isBotAssetUrl(portrait) ? addresses.getState()[portrait] : undefined;
  if (earlier) return earlier;
  const hash = knownHashes.get(portrait) ?? `${checksumOf(portrait)}${portrait.length.toString(36)}`;
  if (knownHashes.size >= mostKnownHashes) knownHashes.clear();
  knownHashes.set(portrait, hash);
  return hash;
}

export function addressesOf(hash: string): string[] {
  return Object.entries(addresses.getState()).flatMap(([address, known]) => (known === hash ? [address] : []));
}
