import { bridgeAddress } from "./bridge-address.ts";
import { loadCachedBridgeTokens } from "./bridge-tokens.ts";

/** A file of this computer that the studio may show, such as one that was saved for the owner. Null where there is none. */
export async function fetchLocalFile(path: string): Promise<Blob | null> {
  await loadCachedBridgeTokens();
  const answer = await fetch(bridgeAddress({ path }));
  return answer.ok ? answer.blob() : null;
}
