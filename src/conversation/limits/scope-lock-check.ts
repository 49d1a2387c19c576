import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { unwrapRedirectUrl } from "#common/net/redirect-unwrap.ts";
import { findScopeObjection } from "./scope-rule.ts";
import { getActiveScopeLock, type ScopeLock } from "./url-scope-lock.ts";

export interface ScopeDecision {
  allowed: boolean;
  /** Where the address leads in the end: open this one. */
  unwrappedUrl: string;
  reason?: string;
}

const inPageAddress = /^(?:about:(?:blank|srcdoc)|blob:|data:|javascript: *void|#)/i;
const mediaHost = /\.(?:fbcdn\.net|cdninstagram\.com)$/;

/** Whether the lock lets the browser open an address. */
export function checkScopeLockUrl(url: string, lock: ScopeLock | null = getActiveScopeLock()): ScopeDecision {
  const written = url.trim();
  if (!lock?.enabled || !written || inPageAddress.test(written)) return { allowed: true, unwrappedUrl: written };
  const unwrappedUrl = unwrapRedirectUrl(written);
  const blocked = (reason: string) => ({ allowed: false, unwrappedUrl, reason: `Scope Lock (${lock.label}) blocked ${reason}` });

  const address = parseWebAddress(unwrappedUrl);
  if (!address) return blocked(`invalid or non-HTTP URL "${unwrappedUrl}".`);
  const host = hostOf(address);
  const path = address.pathname;
  if (lock.allowCompanionVideoRoutes && mediaHost.test(host)) return { allowed: true, unwrappedUrl };
  switch (findScopeObjection(lock, host, path)) {
    case "business":
      return blocked(`"${host}" — stay inside ${lock.label}.`);
    case "domain":
      return blocked(`external domain "${host}" (unwrapped from "${written.slice(0, 90)}").`);
    case "path":
      return blocked(`out-of-scope route "${host}${path}" (allowed paths: ${lock.allowedPathPrefixes.join(", ")}).`);
    case null:
      return { allowed: true, unwrappedUrl };
  }
}
