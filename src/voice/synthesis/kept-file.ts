import { finishBridgeAddress, readBridgeAddress } from "#platform/bridge-address.ts";
import { loadCachedBridgeTokens } from "#platform/bridge-tokens.ts";
import { request } from "#platform/http/request.ts";

/** Whether the host keeps it: nobody else can read such an address. */
export function isKeptFile(address: string): boolean {
  return readBridgeAddress(address) !== null;
}

export async function loadKeptFile(address: string): Promise<Blob | null> {
  await loadCachedBridgeTokens();
  const result = await request(finishBridgeAddress(address));
  return result.ok ? result.response.blob().catch(() => null) : null;
}
