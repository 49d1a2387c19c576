import { getDomain } from "tldts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { hostOf, isIpAddress, parseWebAddress } from "#common/net/address.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { knownServiceDomains } from "#settings/known-services.ts";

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

/** "In Jobber, no wait, QuickBooks" */
const takenBack = /(?<![\w.-])[\w.-]{1,60}(?=,? (?:no,? (?:sorry|wait)|sorry,? i meant?|i meant|scratch that)(?!\w))/gi;
/** But "Avoid duplicates in Jobber" goes there. */
const passedOver = /(?<!\w)(?<!(?:not|never|n['’]?t) )(?:avoid|ignore|skip) [\w.-]{1,60}/gi;
/** Not what is told: "Ann is not in Jobber yet: add her" */
const ruledOut =
  /(?<!\w)(?:[\w.-]{1,40} (?:is|are) (?:off[ -]limits|forbidden|taboo)|(?:anything but|except|(?:get|keep|stay) (?:away from|off|out of)|leave(?= [^.!?;,]{1,40} alone))|do not|don['’]?t|instead of|never|(?<!(?:\b(?:are|could|did|does|had|has|have|is|was|were)|['’]s) )not|rather than|without)(?!\w)(?! (?:forget|hesitate|just|only|wait|worry))(?:\suse(?!\w))?(?:(?!\s(?:but|then|use)\s)(?:[^.!?;,:\r\n]|[.:](?=\S))){0,80}/gi;

/** "Use QuickBooks, but don't touch Jobber" names one place to go. */
export function withoutRuledOut(text: string): string {
  return inPlainWords(text).replace(takenBack, " ").replace(passedOver, " ").replace(ruledOut, " ");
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
