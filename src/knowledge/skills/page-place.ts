import { parseSiteUrl } from "../sites/site-address.ts";

/** Where on which site the owner is. */
export interface PagePlace {
  domain: string;
  /** In lower case. */
  path: string;
}

/** Null for what is no page of a site. */
export function placeOf(address: string): PagePlace | null {
  if (!/^https?:/i.test(address) || !URL.canParse(address)) return null;
  return { domain: parseSiteUrl(address).domain, path: new URL(address).pathname.toLowerCase() };
}

/** Also on its subdomains, and on the site that it is one of. */
export function isOnSiteOf({ domain }: PagePlace, known: string): boolean {
  return domain === known || domain.endsWith(`.${known}`) || known.endsWith(`.${domain}`);
}
