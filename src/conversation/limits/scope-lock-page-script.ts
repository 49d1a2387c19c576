import { findScopeObjection } from "./scope-rule.ts";
import type { ScopeLock } from "./url-scope-lock.ts";

/**
 * The text of a script that keeps the links of a docked page inside the lock; null sets them free. It gives true, or
 * false when the page refuses it, and is needed anew after each load. Run again, it only changes the lock.
 */
export function buildScopeLockGuardScript(lock: ScopeLock | null): string {
  // A part of a foreign address stands in the label.
  const lockText = JSON.stringify(lock?.enabled ? lock : null)
    .replace(/[<\u2028\u2029]/g, (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`);
  return `(() => { try { return (${guardLinks})(${lockText}, ${findScopeObjection}); } catch { return false; } })()`;
}

interface GuardedPage {
  __vyraActiveScopeLock?: ScopeLock | null;
  __vyraCaptureScopeGuardInstalled?: boolean;
}

/** Runs in the page, so it uses nothing from outside but its arguments. */
function guardLinks(newLock: ScopeLock | null, findObjection: typeof findScopeObjection): boolean {
  const page = globalThis as GuardedPage;
  page.__vyraActiveScopeLock = newLock;
  if (page.__vyraCaptureScopeGuardInstalled) return true;
  page.__vyraCaptureScopeGuardInstalled = true;

  const redirectTarget = (address: URL): URL => {
    const { hostname, pathname, searchParams } = address;
    const isRedirect = /^(?:lm?\.facebook|l\.messenger|l\.instagram)\.com$/.test(hostname)
      ? pathname.startsWith("/l.php")
      : /^(?:www\.)?google\.com$/.test(hostname) && pathname === "/url";
    const target = (searchParams.get("u") || searchParams.get("q") || searchParams.get("url") || "").trim();
    return isRedirect && /^https?:\/\//i.test(target) ? new URL(target) : address;
  };
  const isAllowed = (link: string, lock: ScopeLock): boolean => {
    const staysHere = /^(?:$|#|about:(?:blank|srcdoc)|(?:blob|data|javascript|mailto|tel):)/i;
    if (staysHere.test(link) || !URL.canParse(link, document.baseURI)) return true;
    try {
      const { hostname, pathname } = redirectTarget(redirectTarget(new URL(link, document.baseURI)));
      return findObjection(lock, hostname.replace(/\.$/, ""), pathname) === null;
    } catch {
      return false;
    }
  };
  const guard = (event: Event) => {
    const lock = page.__vyraActiveScopeLock;
    // By its path, since a component hides the link that was hit.
    const link = event.composedPath().find((node): node is Element => node instanceof Element && node.matches("a[href], area[href]"));
    if (!lock || !link || isAllowed(link.getAttribute("href")?.trim() ?? "", lock)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("click", guard, true);
  addEventListener("auxclick", guard, true);
  return true;
}
