import { hostOf, parseAddress } from "#common/net/address.ts";
import { normalizeUrlForComparison, pathOf } from "#common/net/comparable-address.ts";

/** What an address says of the page it opens. */
export interface PageRoute {
  href: string;
  origin: string;
  /** Without "www.". */
  host: string;
  path: string;
  segments: string[];
  /** With its question mark; "" for none. */
  query: string;
  /** Host, port and path in lower case: the page, whatever its query. Each program on a machine has a port of its own. */
  key: string;
  comparable: string;
}

export function routeOf(address: string): PageRoute | null {
  const parsed = parseAddress(address);
  if (!parsed) return null;
  const host = hostOf(parsed).replace(/^www\./, "");
  const path = pathOf(parsed);
  return {
    href: parsed.href,
    origin: parsed.origin,
    host,
    path,
    segments: path.split("/").filter(Boolean),
    query: parsed.search,
    key: host + (parsed.port && `:${parsed.port}`) + path.toLowerCase(),
    comparable: normalizeUrlForComparison(parsed.href),
  };
}

/** Whether a host is the domain or lies under it. */
export function isUnder(host: string, domain: string): boolean {
  return host === domain || host.endsWith(`.${domain}`);
}
