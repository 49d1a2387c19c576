import { mediaBridgePath, mediaTokenParameter } from "#common/net/media-bridge.ts";
import { bridgeTokens } from "./bridge-tokens.ts";

/** Null for every address that isn't the bridge's own, however much it looks like one. */
export function readBridgeAddress(address: string): URL | null {
  const home = globalThis.location?.href ?? "http://127.0.0.1";
  if (!URL.canParse(address, home)) return null;
  const url = new URL(address, home);
  return url.origin === new URL(home).origin && url.pathname === mediaBridgePath ? url : null;
}

/** With the token, as soon as it is known. */
export function bridgeAddress(parameters: Record<string, string>): string {
  const { mediaReadToken } = bridgeTokens.getState();
  const all = mediaReadToken ? { ...parameters, [mediaTokenParameter]: mediaReadToken } : parameters;
  const query = Object.entries(all).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `${mediaBridgePath}?${query.join("&")}`;
}

/** Gives the bridge's own addresses the token that holds now, and no other address. */
export function finishBridgeAddress(address: string): string {
  const url = readBridgeAddress(address);
  return url ? bridgeAddress(Object.fromEntries(url.searchParams)) : address;
}
