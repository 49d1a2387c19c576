import { hostOf, siteNamed } from "#common/net/address.ts";
import { anonymizeLearnedText } from "./learned-text.ts";
import { isPrivateNetworkHost } from "./private-network-host.ts";

/** The forms of an address that all knowledge of a site is kept under. */
interface SiteUrlParts {
  /** The live site's, also for an app under development; "unknown" for what is no site. */
  domain: string;
  rawHostname: string;
  /** "/clients/:id" */
  urlPathPattern: string;
  /** Groups the pages of one kind. */
  routeFamilyPattern: string;
  isLocalhostOrigin: boolean;
}

/** Gets the address of an app on this computer or near it. */
type CanonicalSiteHook = (address: string) => string | undefined;

const noSite: SiteUrlParts = {
  domain: "unknown", rawHostname: "unknown", urlPathPattern: "/", routeFamilyPattern: "/", isLocalhostOrigin: false,
};
const reportPage = /^\/report(?:ing|s)\/[^/]+$/i;
const jobberRecords = /^\/(?:clients|requests|quotes|jobs|work_orders|invoices|items)(?:\/|$)/i;

let canonicalSiteHook: CanonicalSiteHook | null = null;

/** Tells which live site the apps under development stand for. Gives back what ends that. */
export function registerCanonicalSiteHook(hook: CanonicalSiteHook): () => void {
  canonicalSiteHook = hook;
  return () => {
    if (canonicalSiteHook === hook) canonicalSiteHook = null;
  };
}

export function parseSiteUrl(address: string, canonicalDomain = ""): SiteUrlParts {
  const rawHostname = URL.canParse(address) ? hostOf(new URL(address)).replace(/^www\./, "") : "";
  if (!rawHostname) return noSite;
  const isLocalhostOrigin = isPrivateNetworkHost(rawHostname);
  const urlPathPattern = pathPatternOf(new URL(address).pathname);
  return {
    domain: (isLocalhostOrigin && liveDomain(address, canonicalDomain)) || rawHostname,
    rawHostname,
    urlPathPattern,
    routeFamilyPattern: routeFamilyOf(urlPathPattern),
    isLocalhostOrigin,
  };
}

function liveDomain(address: string, canonicalDomain: string): string | undefined {
  return [canonicalDomain, canonicalSiteHook?.(address) ?? ""].map(siteNamed).find((host) => host !== "" && !isPrivateNetworkHost(host));
}

function pathPatternOf(path: string): string {
  // Behind a record's number often stands its name: "/clients/12-ana-smith".
  return anonymizeLearnedText(path).replace(/\/+\d+\b(?:-[^/]*)?/g, "/:id").replace(/\/+$/, "") || "/";
}

function routeFamilyOf(pathPattern: string): string {
  if (reportPage.test(pathPattern)) return "/reporting/:reportType";
  return jobberRecords.test(pathPattern) ? "/jobber_crud_table_group" : pathPattern;
}
