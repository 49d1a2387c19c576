import { siteNamed } from "#common/net/address.ts";
import { knownServiceDomains } from "#common/services/named-services.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { isPrivateNetworkHost } from "../../sites/private-network-host.ts";
import { parseSiteUrl } from "../../sites/site-address.ts";

/** The sites that a prompt is about, in the order in which it shows them; else the one that is open. */
export function extractTargetDomains(prompt: string, currentUrl = "", canonicalDomainOverride = ""): string[] {
  const named = [...webAddressesIn(prompt), ...knownServiceDomains(prompt), ...bareDomainsIn(prompt), canonicalDomainOverride];
  const domains = [...new Set(named.map(publicDomainOf).filter(Boolean))];
  if (domains.length > 0 || !/^https?:/i.test(currentUrl)) return domains;
  return [publicDomainOf(parseSiteUrl(currentUrl, canonicalDomainOverride).domain)].filter(Boolean);
}

function publicDomainOf(address: string): string {
  const host = siteNamed(address);
  return host.includes(".") && !isPrivateNetworkHost(host) ? host : "";
}
