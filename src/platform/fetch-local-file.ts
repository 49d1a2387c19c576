import { bridgeAddress, finishBridgeAddress, readBridgeAddress } from "./bridge-address.ts";
import { loadCachedBridgeTokens } from "./bridge-tokens.ts";

/** A file of this computer that the studio may show, such as one that was saved for the owner. Null where there is none. */
export function fetchLocalFile(path: string): Promise<Blob | null> {
  return fetchFromBridge(bridgeAddress({ path }));
}

/** The same by its address. Nothing is asked of other sites. */
export async function fetchFromBridge(address: string): Promise<Blob | null> {
  if (!readBridgeAddress(address)) return null;
  await loadCachedBridgeTokens();
  const answer = await fetch(finishBridgeAddress(address));
  return answer.ok ? answer.blob() : null;
}
