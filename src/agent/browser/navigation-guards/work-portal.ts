import { hostOf, parseAddress } from "#common/net/address.ts";
import { services } from "#common/services/services.ts";

const searchHosts = new Set(["google.com", "www.google.com", "duckduckgo.com", "www.bing.com"]);
const portals = [...services.filter(({ isPortal }) => isPortal).map(({ domain }) => domain), "googleapis.com", "localhost", "127.0.0.1"];

/** Whether an address belongs to a service that people work with, by what its host contains. */
export function isWorkPortalUrl(address: string): boolean {
  const parsed = parseAddress(address);
  const host = parsed ? hostOf(parsed) : "";
  return !searchHosts.has(host) && portals.some((portal) => host.includes(portal));
}
