import { getDomainWithoutSuffix } from "tldts";
import { mailAddress } from "../text/mail-address.ts";
import { services, type Service } from "./services.ts";

/** With its path, up to the next blank. */
const wholeAddress = /(?<![\w.-])(?:[a-z0-9-]+\.)+[a-z]{2,}(?![\w-])[^\s"'<>)\]]*/gi;

/** The services that a text calls by their names. */
export function servicesNamedIn(text: string): Service[] {
  const names = withSiteNamesAlone(text);
  return services.filter(({ named }) => named?.test(names));
}

export function knownServiceDomains(text: string): string[] {
  return [...new Set(servicesNamedIn(text).map(({ domain }) => domain))];
}

/** The site whose keys begin like a text; "" for none. */
export function siteOfKey(text: string): string {
  return services.find(({ keyStart }) => keyStart?.test(text))?.domain ?? "";
}

/**
 * A text to look for names of services in. Neither an e-mail address, nor the path of a web address, nor a host's customers
 * name one: "news.test/why-stripe-failed", "ana.github.io".
 */
function withSiteNamesAlone(text: string): string {
  return text.replace(mailAddress, " ").replace(wholeAddress, (address) => getDomainWithoutSuffix(address, { allowPrivateDomains: true }) ?? " ");
}
