import { siteNamed } from "#common/net/address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { withSiteNamesAlone } from "#settings/known-services.ts";
import { parseSiteUrl } from "../sites/site-address.ts";

/** Services that people call by their names. */
const knownServices: readonly [RegExp, string][] = [
  [phrasePattern("jobber"), "getjobber.com"],
  [phrasePattern("quickbooks", "qbo"), "qbo.intuit.com"],
  [phrasePattern("stripe"), "stripe.com"],
  [phrasePattern("turnstile", "cloudflare"), "cloudflare.com"],
  [phrasePattern("google cloud", "gcp", "google maps api", "geocoding api"), "console.cloud.google.com"],
  [phrasePattern("github"), "github.com"],
  [phrasePattern("shopify"), "shopify.com"],
  [phrasePattern("godaddy"), "godaddy.com"],
  [phrasePattern("twilio"), "twilio.com"],
  [phrasePattern("messenger"), "messenger.com"],
  [phrasePattern("facebook"), "facebook.com"],
];

/** Nobody works there: examples, and names that stand in the markup of pages. */
const nobodysDomains = new Set(["example.com", "example.org", "example.net", "domain.com", "w3.org", "schema.org"]);

const host = /^(?:[a-z\d-]+\.)+[a-z]{2,}$/;

/** The sites that a prompt is about, the surest first, and last the one that is open. */
export function extractHiveLookupDomains(prompt: string, currentUrl: string, max = 5): string[] {
  const limit = Math.min(8, Math.max(1, Math.trunc(max) || 1));
  const names = withSiteNamesAlone(prompt);
  const found = [
    ...webAddressesIn(prompt).map(siteNamed).filter((name) => host.test(name)),
    ...knownServices.flatMap(([name, domain]) => (name.test(names) ? [domain] : [])),
    ...bareDomainsIn(prompt).map(siteNamed),
    ...(/^https?:/i.test(currentUrl) ? [parseSiteUrl(currentUrl).domain] : []),
  ];
  return [...new Set(found)].filter(isSomebodysSite).slice(0, limit);
}

function isSomebodysSite(domain: string): boolean {
  return domain.includes(".") && domain !== "127.0.0.1" && !nobodysDomains.has(domain);
}
