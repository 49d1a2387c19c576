import { routeOf } from "./page-route.ts";

const routes = ["/clients", "/quotes", "/work_orders", "/invoices", "/reporting/invoices", "/reporting/quotes"];

/** Fetches what others have learned of the pages that a field-service app opens next. */
export async function speculativelyPrefetchNextRoutes(address: string): Promise<void> {
  const page = routeOf(address);
  if (!page?.host) return;
  const [{ lookupHiveDomainPlaybook }, { findVerifiedPlaybookForUrl }] = await Promise.all([
    import("#knowledge/hive/hive-lookups.ts"), import("#knowledge/playbooks/playbook-lookup.ts"),
  ]);
  for (const route of routes) {
    if (route === new URL(page.href).pathname || findVerifiedPlaybookForUrl(page.origin + route)) continue;
    await lookupHiveDomainPlaybook(page.host, `page_map_${route}`).catch(() => null);
  }
}
