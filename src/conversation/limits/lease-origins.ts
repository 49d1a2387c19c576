import { getDomain } from "tldts";
import { hostOf, isIpAddress, parseWebAddress } from "#common/net/address.ts";
import { knownServiceDomains } from "#common/services/named-services.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { withoutRuledOut } from "../ledger/domain-scope.ts";

export const mostLeaseOrigins = 8;

/**
 * The one form in which a lease names sites: the part of a host that one owner holds, or this machine.
 * "" for what is no site of anybody, such as "co.uk".
 */
export function originKeyOf(addressOrHost: string): string {
  const address = parseWebAddress(addressOrHost);
  if (!address) return "";
  const host = hostOf(address);
  return host === "localhost" || isIpAddress(host) ? host : (getDomain(host, { allowPrivateDomains: true }) ?? "");
}

export function originKeysOf(addresses: readonly string[]): string[] {
  const keys = new Set<string>();
  for (const address of new Set(addresses)) {
    const key = originKeyOf(address);
    if (key) keys.add(key);
    if (keys.size === mostLeaseOrigins) break;
  }
  return [...keys];
}

/** The sites that a task is about, for a lease that the owner grants without naming any. */
export function inferLeaseOriginsFromText(text: string, currentUrl = ""): string[] {
  const openPage = /^\s*https?:/i.test(currentUrl) ? [currentUrl] : [];
  const wanted = withoutRuledOut(text);
  return originKeysOf([...webAddressesIn(wanted), ...knownServiceDomains(wanted), ...bareDomainsIn(wanted), ...openPage]);
}

/** Whether a text names the site of an address, by its domain or as a service that everybody knows. An e-mail address names none. */
export function namesSite(text: string, address: string): boolean {
  const site = originKeyOf(address);
  const named = text.replace(mailAddress, " ");
  return site !== "" && (knownServiceDomains(text).includes(site) || new RegExp(`(?<![\\w-])${escapePattern(site)}(?![\\w-]|\\.\\w)`, "i").test(named));
}
