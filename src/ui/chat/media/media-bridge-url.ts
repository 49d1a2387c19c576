import { mediaBridgePath } from "#common/net/media-bridge.ts";
import { bridgeAddress, finishBridgeAddress } from "#platform/bridge-address.ts";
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
