import { publicSite } from "#common/net/public-site.ts";

const plainDomain = /^[a-z\d-]+(?:\.[a-z\d-]+)+$/;
/** A thousand playbooks are compared several times a step, and the list of public suffixes is long. */
const knownSites = new Map<string, string>();
const mostSites = 5000;

/** Whether two domains are one owner's site. Tenants of a shared host are not. */
export function isSameSiteDomain(one: string, other: string): boolean {
  if (plainDomain.test(one) && plainDomain.test(other) && lastLabels(one) !== lastLabels(other)) return false;
  const first = siteOf(one);
  return first !== "" && first !== "unknown" && first === siteOf(other);
}

/** Where these differ, the sites do too. */
function lastLabels(domain: string): string {
  return domain.slice(domain.lastIndexOf(".", domain.lastIndexOf(".") - 1) + 1);
}

function siteOf(domain: string): string {
  let site = knownSites.get(domain);
  if (site === undefined) {
    site = publicSite(domain.trim().replace(/^www\./i, ""));
    if (knownSites.size >= mostSites) knownSites.clear();
    knownSites.set(domain, site);
  }
  return site;
}
