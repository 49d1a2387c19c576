import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";

const signInHosts = new Set([
  "accounts.google.com", "accounts.youtube.com", "login.microsoftonline.com", "login.microsoft.com", "login.live.com",
  "appleid.apple.com", "login.yahoo.com",
]);

/** Pages of this very machine or of the program itself: they open in a partition without accounts. */
export function isLocalOrInternalUrl(address: string): boolean {
  const written = address.trim();
  if (/^(?:about|vyra-app|chrome-error|file):/i.test(written)) return true;
  const url = /^https?:/i.test(written) ? written : `https://${written}`;
  return URL.canParse(url) ? isLocalServerUrl(url) : /^(?:localhost|127\.0\.0\.1)(?:[:/]|$)/i.test(written);
}

/** Pages that work with one of several accounts, or let the owner choose it. */
export function isMultiAccountSelectorUrl(address: string): boolean {
  const page = /^\s*https?:/i.test(address) ? parseWebAddress(address) : null;
  const site = page && /^(?:(.*)\.)?(?:google|youtube)\.com$/.exec(hostOf(page));
  if (!page || !site) return false;
  if (site[1] === "accounts" && /^\/(?:AccountChooser|AddSession|ServiceLogin|Logout|v3\/signin)/i.test(page.pathname)) return true;
  return /\/u\/\d+(?:\/|$)/.test(page.pathname) || /^\d+$/.test(page.searchParams.get("authuser") ?? "");
}

/** Sign-in pages show every account that they know, so none of them counts as the one signed in. */
export function isAccountSignalExcludedUrl(address: string): boolean {
  const page = parseWebAddress(address);
  return page !== null && signInHosts.has(hostOf(page));
}
