/*
 * Reduces the links to one video to a single string by unwrapping redirects, then trying the known
 * video forms, and last dropping tracking parameters from the address.
 */
import { parseAddress } from "#common/net/address.ts";
import { unwrapRedirectUrl } from "#common/net/redirect-unwrap.ts";

const clip = /(?:^|\/)(reels?|share\/[rv]|videos)\/([\w-]+)/i;
const trackingParameters = new Set([
  "utm_source", "utm_medium", "utm_campaign", "utm_term", "utm_content", "utm_id", "fbclid", "gclid", "igsh", "igshid",
  "mibextid", "rdid", "share_url", "sfnsn", "extid", "ref", "refsrc", "ref_src", "_rdr", "_rdc", "_r", "_t", "is_from_webapp",
  "sender_device", "si", "feature",
]);

/** One key for a video, whatever form of its link the owner pasted. */
export function canonicalVideoKey(address: string): string {
  const unwrapped = unwrapRedirectUrl(address);
  if (!unwrapped) return "";
  const url = parseAddress(unwrapped);
  // Text that does not parse still needs a key, cut to 140 characters to keep it short.
  if (!url) return unwrapped.slice(0, 140);
  const host = url.host.toLowerCase().replace(/^(?:www|m|web|mobile)\./, "");
  const path = url.pathname.replace(/\/+$/, "");

  const [, kind, id] = clip.exec(path) ?? [];
  // The kind is lowercased, but the id keeps its case, since ids differing only in case can be
  // different videos.
  if (kind && id) return `${host}:${kind.toLowerCase()}:${id}`;
  const [, firstSegment] = path.split("/");
  if (host === "fb.watch" && firstSegment) return `${host}:${firstSegment}`;
  const youtubeId = host === "youtu.be" ? path.slice(1) : host === "youtube.com" ? url.searchParams.get("v") || path : "";
  if (youtubeId) return `youtube:${youtubeId}`;

  // The names are copied first, because deleting from searchParams while walking through it skips
  // entries.
  for (const name of [...url.searchParams.keys()]) {
    if (trackingParameters.has(name.toLowerCase()) || name.startsWith("__")) url.searchParams.delete(name);
  }
  return host + path + url.search;
}
