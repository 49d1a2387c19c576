import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { unwrapRedirectUrl } from "#common/net/redirect-unwrap.ts";

/** The first that fits says how the video is called. */
const videoAddresses: readonly (readonly [RegExp, (found: readonly string[]) => string])[] = [
  [/\/reel\/(\d+)/i, ([id]) => `reel:${id}`],
  [/\/share\/([rv])\/([\w-]+)/i, ([kind = "", id]) => `share_${kind.toLowerCase()}:${id}`],
  [/\/videos\/(\d+)/i, ([id]) => `video:${id}`],
  // Only a number as a whole: other sites have ids that merely begin with one.
  [/\/watch\/?\?.*\bv=(\d+)(?![\w-])/, ([id]) => `video:${id}`],
  [/[?&]v=([\w-]{6,})/, ([id]) => `yt:${id}`],
  [/youtu\.be\/([\w-]{6,})/, ([id]) => `yt:${id}`],
  [/youtube\.com\/shorts\/([\w-]{6,})/i, ([id]) => `yt:${id}`],
  [/tiktok\.com\/@[^/]+\/video\/(\d+)/i, ([id]) => `tiktok:${id}`],
];
const anyVideoPage = /\/(?:reel|share\/[rv]|videos)\/|\/watch/i;

/** One name for a video, whatever form of its link led there; "" for what is no video's address. */
export function extractCanonicalVideoKey(url: string): string {
  const address = unwrapRedirectUrl(url);
  if (!address || address.startsWith("blob:")) return "";
  for (const [pattern, keyOf] of videoAddresses) {
    const found = pattern.exec(address);
    if (found) return keyOf(found.slice(1));
  }
  return anyVideoPage.test(address) ? normalizeUrlForComparison(address) : "";
}
