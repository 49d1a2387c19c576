import { parseTypedSite } from "../net/address.ts";
import { knownServiceDomains } from "../services/named-services.ts";
import { bareDomainsIn, webAddressesIn } from "../text/web-addresses.ts";

const portAlone = /^:?(\d{2,5})$/;

/** The address that a password or key is for, by what somebody has written there: "Facebook" and "shop.test (admin)", too. "" where that names none, or several. */
export function siteMeant(text: string): string {
  // "https//shop.com"
  const written = text.trim().replace(/^(https?)[:;]?\/+/i, "$1://");
  const [, port] = portAlone.exec(written) ?? [];
  if (port) return `http://localhost:${port}`;
  if (parseTypedSite(written) && !/\s/.test(written)) return written;
  return siteInWords(written);
}

/** The one site that a text speaks of; "" for none, or several. */
export function siteInWords(text: string): string {
  const [site = "", ...others] = [webAddressesIn(text), bareDomainsIn(text), knownServiceDomains(text).map((domain) => `https://${domain}`)]
    .find(({ length }) => length > 0) ?? [];
  return others.length > 0 ? "" : site;
}
