import { hostOf, isIpAddress, parseAddress } from "./address.ts";

/** Products that are a site of their own under a shared domain. */
const googleProducts = new Set([
  "gemini", "mail", "drive", "docs", "sheets", "slides", "calendar", "aistudio", "notebooklm", "meet", "photos",
  "keep", "ads", "analytics", "tagmanager", "myaccount", "developers", "accounts",
]);
const signInTenants = /\.(?:auth0\.com|okta\.com|oktapreview\.com|onelogin\.com|b2clogin\.com)$/;
/** Under which most countries give out their domains. */
const twoLabelSuffix = /(?:^|\.)(?:ac|co|com|edu|go|gob|gov|ne|net|or|org)\.[a-z]{2}$/;
const mainDomains = new Map([
  ["messenger.com", "facebook.com"],
  ["fb.com", "facebook.com"],
  ["youtu.be", "youtube.com"],
]);

/**
 * The site that the agent's own rules are kept under, or "" for what is no address.
 * It knows few public suffixes: to decide who gets a secret, compare with `publicSite`.
 */
export function extractRegistrableDomain(address: string): string {
  const written = address.trim();
  const parsed = parseAddress(/^https?:/i.test(written) ? written : `https://${written}`);
  if (!parsed) return "";
  const host = hostOf(parsed).replace(/^www\./, "");
  if (isIpAddress(host) || isSiteOfItsOwn(host)) return host;
  const labels = host.split(".");
  const length = twoLabelSuffix.test(host) ? 3 : 2;
  const domain = labels.slice(-length).join(".");
  return mainDomains.get(domain) ?? domain;
}

function isSiteOfItsOwn(host: string): boolean {
  const [product = "", ...rest] = host.split(".");
  return (googleProducts.has(product) && rest.join(".") === "google.com")
    || host === "console.cloud.google.com"
    || signInTenants.test(host);
}
