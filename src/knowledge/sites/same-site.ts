import { publicSite } from "#common/net/public-site.ts";

/** Where strangers have websites of their own, and the public list doesn't say so. */
const sharedHosts = new Set(["squarespace.com", "substack.com", "tumblr.com", "weebly.com", "wordpress.com"]);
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
    const host = domain.trim().toLowerCase().replace(/^www\./, "");
    site = publicSite(host);
    if (sharedHosts.has(site)) site = host;
    if (knownSites.size >= mostSites) knownSites.clear();
    knownSites.set(domain, site);
  }
  return site;
}
