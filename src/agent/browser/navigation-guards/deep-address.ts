import { keepNewest } from "#common/keep-newest.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { jobberDomain } from "#common/services/business-sites.ts";
import type { DockedBrowserAgent, NavigationGuardMethods } from "../core/contract.ts";
import { isUnder, routeOf, type PageRoute } from "./page-route.ts";

const openHosts = new Set(["", "localhost", "127.0.0.1", "google.com", "duckduckgo.com", "bing.com"]);
const jobberPages = new Set([
  "/login", "/home", "/clients", "/work_orders", "/invoices", "/quotes", "/reports", "/time_sheet", "/requests", "/calendar",
  "/expenses", "/automations",
]);
/** A day's reading of many pages. */
const mostDiscovered = 20_000;
const messengerPage = /^\/(?:(?:messages|e2ee|t|reel|videos)(?:\/|$)|watch)/;

export function makeDeepAddressMethods(
  agent: DockedBrowserAgent,
): Pick<NavigationGuardMethods, "verifyDeepUrlProvenance" | "registerDiscoveredUrl"> {
  return {
    verifyDeepUrlProvenance(address) {
      const route = routeOf(address);
      if (!route) return { allowed: true, targetPathname: "/" };
      const written = new URL(route.href).pathname;
      if ((route.path === "/" && agent.known404Urls.has(route.comparable)) || agent.isUrlKnown404(address).blocked) {
        const advice = "NEVER revisit a 404 URL—click a real visible [#ID] sidebar or page link from read_page instead!";
        return {
          allowed: false,
          targetPathname: written,
          blockedMessage: `🚫 NAVIGATION BLOCKED (Known 404 URL): "${written}" already returned a 404 Page Not Found earlier in this session. ${advice}`,
        };
      }
      if (isFreeToOpen(route) || isOpenOrWas(route) || !isOnOpenSite(route) || isKnownToExist(route)) {
        return { allowed: true, targetPathname: route.path };
      }
      const advice = "Do NOT guess internal URL paths—click the real numbered [#ID] link, tab, or sidebar item from read_page instead.";
      return {
        allowed: false,
        targetPathname: written,
        blockedMessage: `⚠️ NAVIGATION BLOCKED (Unverified Deep URL): You attempted to guess a deep dashboard URL (${written}) that does not exist on the page. ${advice}`,
      };
    },

    registerDiscoveredUrl(address) {
      const route = routeOf(address);
      if (!route?.comparable) return;
      remember(route.comparable);
      // Search results and mails lead to a page by way of another one.
      const target = [...new URL(route.href).searchParams.values()].find((value) => /^https?:\/\//i.test(value));
      if (target) agent.registerDiscoveredUrl(target);
      if (route.path === "/") return;
      remember(route.path);
      remember(route.path.toLowerCase());
    },
  };

  function remember(evidence: string): void {
    const { discoveredPageHrefs } = agent;
    discoveredPageHrefs.delete(evidence);
    discoveredPageHrefs.add(evidence);
    keepNewest(discoveredPageHrefs, mostDiscovered);
  }

  function isOpenOrWas({ comparable, path }: PageRoute): boolean {
    const seen = [...agent.lastKnownValidUrlByTab.values(), ...agent.tabs.map(({ url }) => url)];
    return [agent.currentUrl, ...seen].some((url) => normalizeUrlForComparison(url) === comparable) || seen.some((url) => url.includes(path));
  }

  function isOnOpenSite({ href, host }: PageRoute): boolean {
    return extractRegistrableDomain(agent.currentUrl) === extractRegistrableDomain(href)
      || agent.tabs.some(({ url }) => routeOf(url)?.host === host);
  }

  /** Somebody who knows the site has named the page, or a page that was read leads there. */
  function isKnownToExist({ comparable, path, segments }: PageRoute): boolean {
    return [comparable, path, path.toLowerCase()].some((evidence) => agent.discoveredPageHrefs.has(evidence))
      || isNamedInWords(segments)
      || agent.vaultEntries.some(({ url }) => normalizeUrlForComparison(url) === comparable)
      || agent.bridgeMessages.some(
        ({ sender, content, url }) => /^(?:user|zerudoravoz)$/.test(sender) && (content.includes(path) || url.includes(path)),
      );
  }

  /** "Issue 12 of acme's tea" names /acme/tea/issues/12; so does "its issue 12" on /acme/tea. */
  function isNamedInWords(segments: readonly string[]): boolean {
    const here = routeOf(agent.currentUrl)?.segments ?? [];
    const further = segments.slice(segments.findIndex((segment, index) => segment !== here[index]));
    const request = new Set(wordsOf(agent.lastUserPromptText));
    return further.flatMap(wordsOf).every((word) => request.has(word));
  }
}

function wordsOf(text: string): string[] {
  return (text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).map((word) => word.replace(/(?<=..)s$/, ""));
}

function isFreeToOpen({ host, path, segments }: PageRoute): boolean {
  if (openHosts.has(host)) return true;
  if (host.includes(jobberDomain)) return jobberPages.has(path.toLowerCase());
  return segments.length < 2 || ((isUnder(host, "facebook.com") || isUnder(host, "messenger.com")) && messengerPage.test(path));
}
