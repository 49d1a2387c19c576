import { parseWebAddress } from "#common/net/address.ts";
import { mediaBridgePath } from "#common/net/media-bridge.ts";
import { decoded } from "#common/text/decoded.ts";
import { bridgeAddress, finishBridgeAddress, readBridgeAddress } from "#platform/bridge-address.ts";
import { isLocalPath, pathOfSource, type MediaType } from "./media-type.ts";

const soundFile = /\.(?:mp3|wav|ogg|m4a)(?:\?|$)/i;
const voiceService = /^https?:\/\/(?:[\w-]+\.)*elevenlabs\.io(?:[/?#]|$)/i;

/** What a data address may hold for each player: never a page, which would run beside the owner's keys. */
const ownData: Partial<Record<MediaType, RegExp>> = {
  audio: /^data:audio\//i,
  video: /^data:video\//i,
  image: /^data:image\//i,
  pdf: /^data:application\/pdf/i,
  file: /^data:(?:text\/|application\/(?:json|xml|csv))/i,
};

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

/** The address that a player may load for what a reply names as its source; null for anything else. */
export function playableAddress(type: MediaType, source: string, title = ""): string | null {
  // Documents are read by the page itself, which most servers refuse, and the page loads nothing over plain HTTP.
  const needsBridge = type === "pdf" || type === "file" || /^http:/i.test(source.trim());
  const address = mediaBridgeUrl(source, type, title, needsBridge);
  if (/^data:/i.test(address)) return ownData[type]?.test(address) ? address : null;
  const isLoadable = /^(?:https?:\/\/|blob:)/i.test(address) || readBridgeAddress(address) !== null;
  return isLoadable ? address : null;
}

/** What loading an address would ask for elsewhere; null when it stays on this machine. */
export function outsideAddressOf(address: string): URL | null {
  const bridged = readBridgeAddress(address);
  // Read as the bridge reads it, which also opens what has no scheme.
  if (bridged) return parseWebAddress(bridged.searchParams.get("url") ?? "");
  return /^https?:/i.test(address) ? parseWebAddress(address) : null;
}

/** What a piece of media is called where nobody gave it a title: its file name, else the host it comes from. */
export function nameOfSource(source: string): string {
  if (/^(?:data|blob):/i.test(source)) return "";
  const bridged = readBridgeAddress(source)?.searchParams;
  const place = pathOfSource((bridged?.get("path") ?? bridged?.get("url") ?? source).trim());
  return decoded(place.split(/[\\/]/).findLast(Boolean) ?? "");
}
