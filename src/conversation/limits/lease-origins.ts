import { getDomain } from "tldts";
import { forbidding, givingWay } from "#common/guards/owner/owners-speech.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { hostOf, isIpAddress, parseWebAddress } from "#common/net/address.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phraseSource } from "#common/text/phrase-pattern.ts";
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
const takenBack = "[\\w.-]{1,60}(?=,? (?:no,? (?:sorry|wait)|sorry,? i meant?|i meant|scratch that)(?!\\w))";
/** "Skip Jobber", but "Skip the first ten in Jobber" goes there. */
const passedOver =
  "(?:any(?:thing|where) but|avoid|except(?: for)?|(?:get|hands|keep|stay) (?:away from|off|out of)|ignore|no(?<=\\S no)|"
  + "(?<!(?:not|n't|never) )forget|no longer use|nothing (?:at|in|on)|skip|stop using) (?:(?:my|our|the) )?[\\w.-]{1,60}";
/** "Leave Jobber alone", "Jobber is off limits" */
const leftAlone = "leave [\\w.-]{1,60} (?:alone|for later|out)|[\\w.-]{1,60} (?:is|are) (?:off[ -]limits|forbidden|taboo)";
/** "Don't touch Jobber", up to what he does want. Not what is told: "Ann is not in Jobber yet" */
const notWanted =
  `(?:${forbidding}|${givingWay}|(?<!(?:'s|they're|\\b(?:are|could|did|does|had|has|have|is|was|were)) )not|without)(?! (?:forget|hesitate|just|only|wait|worry))`
  + "(?: use)?(?:(?! (?:but|then|try|use) )(?:[^.!?;,:\\r\\n]|[.:](?=\\S))){0,80}";
const ruledOut = new RegExp(phraseSource(takenBack, passedOver, leftAlone, notWanted), "gi");

/** "Use QuickBooks, but don't touch Jobber" names one place to go. */
export function withoutRuledOut(text: string): string {
  return inPlainWords(text).replace(ruledOut, " ");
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
