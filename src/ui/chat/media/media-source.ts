import { parseWebAddress } from "#common/net/address.ts";
import { readBridgeAddress } from "#platform/bridge-address.ts";
import { mediaBridgeUrl } from "./media-bridge-url.ts";
import type { MediaType } from "./media-type.ts";

/** What a data address may hold for each player: never a page, which would run beside the owner's keys. */
const ownData: Partial<Record<MediaType, RegExp>> = {
  audio: /^data:audio\//i,
  video: /^data:video\//i,
  image: /^data:image\//i,
  pdf: /^data:application\/pdf/i,
  file: /^data:(?:text\/|application\/(?:json|xml|csv))/i,
};

/** The address that a player may load for what a reply names as its source; null for anything else. */
export function playableAddress(type: MediaType, source: string, title = ""): string | null {
  // Documents are read by the page itself, which most servers refuse, and the page loads nothing over plain HTTP.
  const needsBridge = type === "pdf" || type === "file" || /^http:/i.test(source.trim());
  const address = mediaBridgeUrl(source, type, title, needsBridge);
  if (/^data:/i.test(address)) return ownData[type]?.test(address) ? address : null;
  const isLoadable = /^(?:https?:\/\/|blob:)/i.test(address) || readBridgeAddress(address) !== null;
  return isLoadable ? address : null;
}

/** The host that loading an address would tell something; null when it stays on this machine. */
export function outsideHostOf(address: string): string | null {
  const bridged = readBridgeAddress(address);
  // Read as the bridge reads it, which also opens what has no scheme.
  if (bridged) return parseWebAddress(bridged.searchParams.get("url") ?? "")?.host ?? null;
  return /^https?:/i.test(address) ? (parseWebAddress(address)?.host ?? null) : null;
}
