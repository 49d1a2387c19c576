import { getDomain } from "tldts";
import { accountFamilyOf } from "./account-family.ts";
import { hostOf, parseAddress } from "./address.ts";
import { isSameServer } from "./comparable-address.ts";
import { isLocalServerUrl } from "./local-server.ts";

// Stands alone because the list of public suffixes is large: load it with what guards secrets.

/**
 * The part of a host that one owner holds, by the list of public suffixes: tenants of a shared host
 * are sites of their own. "" for what is no address.
 */
export function publicSite(address: string): string {
  const parsed = parseAddress(address);
  if (!parsed) return "";
  const host = hostOf(parsed);
  return getDomain(host, { allowPrivateDomains: true }) ?? host;
}

/**
 * Whether a page may get the secret that was saved for an address. One for an encrypted page doesn't go into an open one,
 * which the whole network can read.
 */
export function mayGetSecret(page: string, savedFor: string): boolean {
  const isOpen = isEncrypted(savedFor) && /^\s*http:/i.test(page) && !isLocalServerUrl(page);
  return !isOpen && hasSameAccounts(savedFor, page);
}

export function isEncrypted(address: string): boolean {
  return /^\s*https:/i.test(address);
}

/** Whether what was saved for one address may be used on the other: both sign in with the same account. */
export function hasSameAccounts(one: string, other: string): boolean {
  const family = accountFamilyOf(publicSite(one));
  return family !== "" && family === accountFamilyOf(publicSite(other));
}

/** Whether the studio may type there by itself what was saved for an address: another host of the site may be a stranger's. A program under development moves. */
export function isAtSavedPlace(savedFor: string, page: string): boolean {
  return isSameServer(savedFor, page) || (isLocalServerUrl(page) && hasSameAccounts(savedFor, page));
}

/** Where programs that people install on their own servers sign them in, such as WordPress and Joomla. */
const ownInstallation = /^\/(?:.+\/)?(?:wp-(?:admin|login)|administrator)\b/;

/** Whether both are for one program, too: a machine may have another one at each port, and a shop another one than its blog, with an "admin" of its own. */
export function isSameProgram(one: string, other: string): boolean {
  const areInstalled = [one, other].every((address) => ownInstallation.test(parseAddress(address)?.pathname ?? ""));
  return hasSameAccounts(one, other) && (areInstalled ? isSameServer(one, other) : parseAddress(one)?.port === parseAddress(other)?.port);
}
