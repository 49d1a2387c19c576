import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { NavigationGuardFields, NavigationGuardMethods, WritableAgent } from "../core/contract.ts";
import { isNotFoundPage } from "./not-found-page.ts";
import { routeOf } from "./page-route.ts";
import { writtenAddressesIn } from "./written-addresses.ts";

export function makeNotFoundRecovery(
  agent: WritableAgent<NavigationGuardFields>,
): Pick<NavigationGuardMethods, "forgetLast404" | "noteReadPage" | "autoRecoverFrom404IfDetected"> {
  return {
    forgetLast404: () => void (agent.lastSnapshotWas404 = false),

    noteReadPage(page) {
      const isKnown = agent.discoveredPageHrefs.has(normalizeUrlForComparison(page.url));
      const read = { ...page, elements: [...agent.lastSnapshotFingerprints.values()] };
      agent.lastSnapshotWas404 = isNotFoundPage({ ...read, isKnown });
      const links = [...agent.lastSnapshotFingerprints.values()].map(({ href, snapshotUrl }) => URL.parse(href, snapshotUrl)?.href ?? "");
      // No link, but somebody's words: what they put into a query for another site may be the owner's.
      const written = writtenAddressesIn(page.text).map((address) => (originKeyOf(address) === originKeyOf(page.url) ? address : address.replace(/\?.*$/, "")));
      [...links, ...written].forEach(agent.registerDiscoveredUrl);
      const isGood = !isNotFoundPage(read) && page.httpStatus < 400 && !agent.isWebviewChallengeScreen();
      if (!isGood || !normalizeUrlForComparison(page.url)) return;
      agent.lastKnownValidUrlByTab.set(agent.activeTabId, page.url);
      agent.registerDiscoveredUrl(page.url);
      agent.forgetDeadRoute(page.url);
    },

    async autoRecoverFrom404IfDetected(visited, signal) {
      if (!agent.lastSnapshotWas404 || agent.controlMode === "user") return null;
      // The owner's own server shows what is wrong there.
      if (isLocalDevUrl(routeOf(visited)?.href ?? "")) return null;
      const lastGoodUrl = agent.lastKnownValidUrlByTab.get(agent.activeTabId);
      agent.recordDead404RouteEverywhere(visited, {
        reason: "Renderer autoRecoverFrom404IfDetected",
        ...(lastGoodUrl && { fallbackUrl: lastGoodUrl }),
      });
      const notFound = `Your navigation to "${visited}" returned a 404 Not Found error`;
      const advice = "Click a real visible [#ID] element on screen instead of guessing URLs.";
      const before = await goBack(signal);
      if (before) return `[🚨 AUTO-RECOVERED FROM 404: ${notFound}, so the browser automatically returned to the previous working page. ${advice}]\n\n${before}`;
      const { url, page } = await openFallback(visited, signal);
      return url
        ? `[🚨 AUTO-RECOVERED FROM 404: ${notFound}, so the browser opened ${url} instead. ${advice}]\n\n${page}`
        : `[🚨 404 NOT FOUND: ${notFound}, and no page near it could be opened. Search for the right address, or go on with another page.]\n\n${page}`;
    },
  };

  /** The page before, as the model reads it; null when there is none, or it is gone as well. */
  async function goBack(signal: AbortSignal): Promise<string | null> {
    if (signal.aborted) return null;
    try {
      const view = agent.getActiveWebview();
      const hasGone = agent.viewMode === "chrome" ? await agent.goBackInRealChrome() : view?.canGoBack();
      if (!hasGone) return null;
      if (agent.viewMode !== "chrome") await view?.goBack();
      await agent.waitForNetworkAndDomIdle();
      const page = await agent.readPageSnapshot();
      // Before the first page of a tab stands an empty one, where nothing can be clicked.
      return agent.lastSnapshotWas404 || agent.currentUrl === "about:blank" ? null : page;
    } catch {
      return null;
    }
  }

  /** `url` is "" where that led to no page either. */
  async function openFallback(visited: string, signal: AbortSignal): Promise<{ url: string; page: string }> {
    const lastGoodUrl = agent.lastKnownValidUrlByTab.get(agent.activeTabId) ?? "";
    const isDead = normalizeUrlForComparison(lastGoodUrl) === normalizeUrlForComparison(visited);
    const url = lastGoodUrl && !isDead ? lastGoodUrl : parentPageOf(visited);
    const hasOpened = url !== "" && (await agent.navigateToUrl(url, { forceCurrentTab: true, signal })).ok;
    const page = await agent.readPageSnapshot();
    return { url: hasOpened && !agent.lastSnapshotWas404 ? agent.currentUrl || url : "", page };
  }
}

function parentPageOf(address: string): string {
  const route = routeOf(address);
  if (!route) return "";
  const [first, second] = route.segments;
  if (!first || !second) return route.origin;
  // An account's own start page.
  if (route.host.includes("cloudflare.com")) return `${route.origin}/${first}/workers-and-pages`;
  return `${route.origin}/${first}/${second}`;
}
