import { mediaBridgePath, mediaTokenParameter } from "#common/net/media-bridge.ts";
import { bridgeTokens } from "#platform/bridge-tokens.ts";
import { isLocalPath } from "./media-type.ts";

const soundFile = /\.(?:mp3|wav|ogg|m4a)(?:\?|$)/i;
const voiceService = /^https?:\/\/(?:[\w-]+\.)*elevenlabs\.io(?:[/?#]|$)/i;

/** The address from which the page loads media: local files, and what needs it on the web, come through the bridge. */
export function mediaBridgeUrl(source: string, kind = "", title = "", isForcedRemote = false): string {
  const address = source.trim();
  if (!address || /^(?:data|blob):/i.test(address)) return address;
  if (address.includes(mediaBridgePath)) return finishBridgeAddress(address);
  if (isLocalPath(address)) return bridgeAddress({ path: address, type: kind });
  if (voiceService.test(address) && !soundFile.test(address) && (kind === "audio" || /voice/i.test(address))) {
    return bridgeAddress({ url: address, type: "audio", title });
  }
  if (isForcedRemote && /^https?:\/\//i.test(address)) return bridgeAddress({ url: address, type: kind, title });
  return address;
}

/** Null for every address that isn't the bridge's own, however much it looks like one. */
export function readBridgeAddress(address: string): URL | null {
  const home = globalThis.location?.href ?? "http://127.0.0.1";
  if (!URL.canParse(address, home)) return null;
  const url = new URL(address, home);
  return url.origin === new URL(home).origin && url.pathname === mediaBridgePath ? url : null;
}

/** Adds the token, or puts the one that holds now in the place of an older one. */
function finishBridgeAddress(address: string): string {
  const url = readBridgeAddress(address);
  const { mediaReadToken } = bridgeTokens.getState();
  if (!url || !mediaReadToken) return address;
  return bridgeAddressOf({ ...Object.fromEntries(url.searchParams), [mediaTokenParameter]: mediaReadToken });
}

function bridgeAddress(parameters: Record<string, string>): string {
  return finishBridgeAddress(bridgeAddressOf(parameters));
}

function bridgeAddressOf(parameters: Record<string, string>): string {
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `${mediaBridgePath}?${query.join("&")}`;
}
