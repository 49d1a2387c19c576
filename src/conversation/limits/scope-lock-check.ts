import { unwrapRedirectUrl } from "#common/guards/redirect-unwrap.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { getActiveScopeLock, type ScopeLock } from "./url-scope-lock.ts";

export interface ScopeDecision {
  allowed: boolean;
  /** Where the address leads in the end: open this one. */
  unwrappedUrl: string;
  reason?: string;
}

const inPageAddress = /^(?:about:(?:blank|srcdoc)|blob:|data:|javascript: *void|#)/i;
const videoPath = /^\/(?:reels?|share|videos?|watch|photo|stories)(?:\/|$)/i;
const videoSites = new Set(["facebook.com", "instagram.com"]);
/** Business tools under the same domain as the messages. */
const businessHosts = new Set(["business.facebook.com", "adsmanager.facebook.com"]);

/** Whether the lock lets the browser open an address. */
export function checkScopeLockUrl(url: string, lock: ScopeLock | null = getActiveScopeLock()): ScopeDecision {
  const written = url.trim();
  if (!lock?.enabled || !written || inPageAddress.test(written)) return { allowed: true, unwrappedUrl: written };
  const unwrappedUrl = unwrapRedirectUrl(written);
  const allowed = { allowed: true, unwrappedUrl };
  const blocked = (reason: string) => ({ allowed: false, unwrappedUrl, reason: `Scope Lock (${lock.label}) blocked ${reason}` });

  const address = parseWebAddress(unwrappedUrl);
  if (!address) return blocked(`invalid or non-HTTP URL "${unwrappedUrl}".`);
  const host = hostOf(address);
  const path = address.pathname;
  const hosts = lock.allowedHosts.map((allowedHost) => allowedHost.toLowerCase());

  if (lock.allowCompanionVideoRoutes && isCompanionVideo(host, path)) return allowed;
  if (businessHosts.has(host) && !hosts.includes(host)) return blocked(`"${host}" — stay inside ${lock.label}.`);
  if (!hosts.some((allowedHost) => allowedHost === host || rootOf(allowedHost) === rootOf(host))) {
    return blocked(`external domain "${host}" (unwrapped from "${written.slice(0, 90)}").`);
  }
  const prefixes = lock.allowedPathPrefixes;
  if (prefixes.length > 0 && !prefixes.some((prefix) => isBelow(path, prefix))) {
    return blocked(`out-of-scope route "${host}${path}" (allowed paths: ${prefixes.join(", ")}).`);
  }
  return allowed;
}

function isCompanionVideo(host: string, path: string): boolean {
  if (rootOf(host) === "fb.watch" || /\.(?:fbcdn\.net|cdninstagram\.com)$/.test(host)) return true;
  return videoSites.has(rootOf(host)) && !businessHosts.has(host) && videoPath.test(path);
}

function isBelow(path: string, prefix: string): boolean {
  const wanted = prefix.toLowerCase().replace(/\*+$/, "");
  return path.toLowerCase() === wanted.replace(/\/$/, "") || path.toLowerCase().startsWith(wanted);
}

function rootOf(host: string): string {
  return host.replace(/^(?:www|m|web|mobile|touch)\./, "");
}
