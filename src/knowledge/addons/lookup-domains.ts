import { siteNamed } from "#common/net/address.ts";
import { servicesNamedIn } from "#common/services/named-services.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { parseSiteUrl } from "../sites/site-address.ts";

/** Nobody works there: examples, and names that stand in the markup of pages. */
const nobodysDomains = new Set(["example.com", "example.org", "example.net", "domain.com", "w3.org", "schema.org"]);

const wholeHost = /^(?:[a-z\d-]+\.)+[a-z]{2,}$/;

/** The sites that a prompt is about, the surest first, and last the one that is open. */
export function extractHiveLookupDomains(prompt: string, currentUrl: string, max = 5): string[] {
  const limit = Math.min(8, Math.max(1, Math.trunc(max) || 1));
  const found = [
    ...webAddressesIn(prompt).map(siteNamed).filter((name) => wholeHost.test(name)),
    ...servicesNamedIn(prompt).map(({ domain, host = domain }) => host),
    ...bareDomainsIn(prompt).map(siteNamed),
    ...(/^https?:/i.test(currentUrl) ? [parseSiteUrl(currentUrl).domain] : []),
  ];
  return [...new Set(found)].filter(isSomebodysSite).slice(0, limit);
}

function isSomebodysSite(domain: string): boolean {
  return domain.includes(".") && domain !== "127.0.0.1" && !nobodysDomains.has(domain);
}
