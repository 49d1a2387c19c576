import { parseTypedSite, parseWebAddress } from "../net/address.ts";
import { knownServiceDomains } from "../services/named-services.ts";
import { bareDomainsIn, webAddressesIn } from "../text/web-addresses.ts";

const portAlone = /^:?(\d{2,5})$/;

/** The address that a password or key is for, by what somebody has written there: "Facebook" and "shop.test (admin)", too. "" where that names none, or several. */
export function siteMeant(text: string): string {
  // "https//shop.com"
  const written = text.trim().replace(/^(https?)[:;]?\/+/i, "$1://");
  const [, port] = portAlone.exec(written) ?? [];
  if (port) return `http://localhost:${port}`;
  const isWhole = parseTypedSite(written) ?? (/^https?:/i.test(written) && parseWebAddress(written));
  if (isWhole && !/\s/.test(written)) return written;
  const [site = "", ...others] = [webAddressesIn(written), bareDomainsIn(written), knownServiceDomains(written).map((domain) => `https://${domain}`)]
    .find(({ length }) => length > 0) ?? [];
  return others.length > 0 ? "" : site;
}
