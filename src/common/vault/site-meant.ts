import { hostOf, parseWebAddress } from "../net/address.ts";
import { knownServiceDomains } from "../services/named-services.ts";
import { bareDomainsIn, webAddressesIn } from "../text/web-addresses.ts";

const portAlone = /^:?(\d{2,5})$/;

/** The address that a password or key is for, by what somebody has written there: "Facebook" and "shop.test (admin)", too. "" where that names none, or several. */
export function siteMeant(text: string): string {
  const written = text.trim();
  const [, port] = portAlone.exec(written) ?? [];
  if (port) return `http://localhost:${port}`;
  const address = parseWebAddress(written);
  const isWhole = address && (/^https?:\/\//i.test(written) || address.port !== "" || /^localhost$|[.:]/.test(hostOf(address)));
  if (isWhole) return written;
  const [site = "", ...others] = [webAddressesIn(written), bareDomainsIn(written), knownServiceDomains(written).map((domain) => `https://${domain}`)]
    .find(({ length }) => length > 0) ?? [];
  return others.length > 0 ? "" : site;
}
