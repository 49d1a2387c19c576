import type { ScopeLock } from "./url-scope-lock.ts";

export type ScopeObjection = "business" | "domain" | "path";

/**
 * What speaks against a place under a lock, or null. Docked pages run this function's text as well, to judge their
 * links alike: so it uses its arguments and what every page has, nothing else.
 */
export function findScopeObjection(lock: ScopeLock, host: string, path: string): ScopeObjection | null {
  const rootOf = (name: string) => name.replace(/^(?:www|m|web|mobile|touch)\./, "");
  const root = rootOf(host);
  const isVideoPage = /^(?:facebook|instagram)\.com$/.test(root)
    && /^\/(?:reels?|share|videos?|watch|photo|stories)(?:\/|$)/i.test(path);
  if (lock.allowCompanionVideoRoutes && (isVideoPage || root === "fb.watch")) return null;
  if (lock.allowsOwnApps && /^(?:localhost|127\.0\.0\.1|\[?::1\]?)$/.test(host)) return null;

  const hosts = lock.allowedHosts.map((allowed) => allowed.toLowerCase());
  // Tools of their own, under the domain of the messages.
  if (/^(?:business|adsmanager)\.facebook\.com$/.test(host) && !hosts.includes(host)) return "business";
  const prefixes = lock.allowedPathPrefixes;
  const isWholeSite = prefixes.length === 0;
  const isOnSite = (site: string) => root === site || (isWholeSite && root.endsWith(`.${site}`));
  if (!hosts.some((allowed) => isOnSite(rootOf(allowed)))) return "domain";

  const isBelow = (prefix: string) => {
    const start = prefix.toLowerCase().replace(/\*+$/, "");
    return path.toLowerCase() === start.replace(/\/$/, "") || path.toLowerCase().startsWith(start);
  };
  return isWholeSite || prefixes.some(isBelow) ? null : "path";
}
