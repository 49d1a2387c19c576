import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { jobberDomain, jobberPortalHost } from "#common/services/business-sites.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent, NavigationGuardMethods } from "../core/contract.ts";
import { dropDeadRoutes, readDeadRoutes, storeDeadRoute } from "./dead-route-store.ts";
import { routeOf, type PageRoute } from "./page-route.ts";

type DeadRouteMethods = Pick<
  NavigationGuardMethods,
  "loadPersistedKnown404RoutesSync" | "isUrlKnown404" | "recordDead404RouteEverywhere" | "forgetDeadRoute" | "forgetDeadRoutesOfSite" | "getKnown404Urls"
>;

export function makeDeadRouteMethods(agent: DockedBrowserAgent): DeadRouteMethods {
  /** By route key: the company for which it was gone. Many a site shows another one's account what it hides from this one's. */
  const goneFor = new Map<string, string>();
  const companyAtWork = () => agent.getWorkspacePartitionForActiveCompany().companyEntityId;

  return {
    loadPersistedKnown404RoutesSync() {
      for (const entry of readDeadRoutes()) {
        if (typeof entry === "string") {
          agent.known404Urls.add(entry);
          continue;
        }
        agent.known404Urls.add(entry.key).add(`https://${entry.key}`);
        if (entry.companyEntityId) goneFor.set(entry.key, entry.companyEntityId);
        if (entry.fallbackUrl) agent.known404Fallbacks.set(entry.key, entry.fallbackUrl);
      }
    },

    isUrlKnown404(address, companyEntityId = companyAtWork()) {
      const route = routeOf(address);
      if (!route || route.path === "/" || ![undefined, companyEntityId].includes(goneFor.get(route.key))) return { blocked: false };
      const isKnown = agent.known404Urls.has(route.comparable) || (agent.known404Urls.has(route.key) && !isAnotherRecord(route));
      return isKnown ? { blocked: true, fallbackUrl: fallbackOf(route) } : { blocked: false };
    },

    recordDead404RouteEverywhere(address, { reason = "Detected 404 Page Not Found", fallbackUrl = "", companyEntityId = companyAtWork(), skipShell = false } = {}) {
      const route = routeOf(address);
      // A page under development comes back as soon as it is written.
      if (!route?.comparable || route.path === "/" || isLocalDevUrl(route.href)) return;
      const { href, key, path, query, comparable } = route;
      agent.known404Urls.add(key).add(comparable);
      const fallback = fallbackOf(route, fallbackUrl);
      agent.known404Fallbacks.set(key, fallback);
      for (const evidence of [comparable, path, path.toLowerCase()]) agent.discoveredPageHrefs.delete(evidence);
      for (const [tabId, url] of agent.lastKnownValidUrlByTab) {
        const isGone = normalizeUrlForComparison(url) === comparable || url.toLowerCase().includes(key);
        if (isGone) agent.lastKnownValidUrlByTab.set(tabId, fallback);
      }
      // What was learned of a program's page holds, though one of its records is gone.
      if (!query) import("#knowledge/playbooks/playbook-outcomes.ts").then((known) => known.purgeDeadRoutePlaybooks(href)).catch(() => {});
      goneFor.set(key, companyEntityId);
      storeDeadRoute({ key, fallbackUrl: fallback, companyEntityId }, query && comparable);
      // Another window's task has found it.
      if (skipShell) return;
      agent.taskMemory.missingPages.add(href);
      getShellBridge()?.recordKnown404Route?.({ rawUrl: href, reason, fallbackUrl: fallback, companyEntityId }).catch(() => {});
    },

    forgetDeadRoute(address) {
      const route = routeOf(address);
      if (!route || !agent.isUrlKnown404(address).blocked) return;
      const { key, comparable } = route;
      const forms = [key, `https://${key}`, comparable, ...goneRecordsOf(key)];
      for (const form of forms) agent.known404Urls.delete(form);
      agent.known404Fallbacks.delete(key);
      goneFor.delete(key);
      dropDeadRoutes(forms);
      agent.registerDiscoveredUrl(address);
    },

    forgetDeadRoutesOfSite(address) {
      const forms = [...agent.known404Urls].filter((url) => hasSameAccounts(url, address));
      if (forms.length === 0) return;
      for (const form of forms) {
        agent.known404Urls.delete(form);
        agent.known404Fallbacks.delete(form);
        goneFor.delete(form);
        // It was no guess the first time, and is none now.
        agent.registerDiscoveredUrl(form);
      }
      dropDeadRoutes(forms);
    },

    // Each route stands there in two forms.
    getKnown404Urls: () => [...agent.known404Urls].filter((url) => !url.startsWith("https://")),
  };

  /** "/view.php?id=7" may be gone while "/view.php?id=8" is there. */
  function isAnotherRecord({ key, query }: PageRoute): boolean {
    return query !== "" && goneRecordsOf(key).length > 0;
  }

  function goneRecordsOf(key: string): string[] {
    return [...agent.known404Urls].filter((url) => url.toLowerCase().startsWith(`https://${key}?`));
  }

  function fallbackOf({ key, comparable, host, origin }: PageRoute, wanted = ""): string {
    // The last good page may be the very one that is gone now.
    const known = [wanted, agent.known404Fallbacks.get(key)].find((url) => url && normalizeUrlForComparison(url) !== comparable);
    return known || (host.includes(jobberDomain) ? `https://${jobberPortalHost}/clients` : origin);
  }
}
