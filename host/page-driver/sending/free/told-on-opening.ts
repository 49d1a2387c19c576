import type { Protocol } from "devtools-protocol";
import { publicSite } from "#common/net/public-site.ts";
import { hostOf, wereOpened } from "../page-origins.ts";
import { bodyOf } from "../request-body.ts";
import { isGraphQuery } from "./graph-queries.ts";

export interface Told {
  request: Pick<Protocol.Network.Request, "method" | "url" | "headers" | "postData" | "postDataEntries">;
  /** The page or the frame that tells it. */
  from: string;
  /** What the browser has in front: other sites than that one get few cookies. */
  page: string;
  /** Of the site that is told. */
  cookies: readonly Pick<Protocol.Network.Cookie, "httpOnly" | "sameSite" | "domain">[];
  /** Sites that know the owner. */
  accounts: ReadonlySet<string>;
  /** In his own browser, he may be signed in anywhere. */
  isInOwnersBrowser: boolean;
}

/**
 * Whether what a page sends as it opens can change something of the owner's: his sign-in goes along. Also to another host of the site, whose customers may have
 * pages of their own beneath it.
 */
export function isInOwnersName({ request, from, page, cookies, accounts, isInOwnersBrowser }: Told): boolean {
  const { method, url, headers } = request;
  const site = publicSite(url);
  const hasToken = Object.keys(headers).some((name) => name.toLowerCase() === "authorization");
  if (method === "POST" && site === publicSite(from) && isGraphQuery({ ...request, body: bodyOf(request) })) return false;
  const sent = cookies.filter(({ sameSite }) => site === publicSite(page) || sameSite === "None");
  if (accounts.has(site)) return sent.length > 0 || hasToken;
  // Any visitor gets cookies, but one that is hidden from scripts may be a sign-in of which nobody has heard.
  const mayBeSignedIn = isInOwnersBrowser || (site === publicSite(from) && hostOf(url) !== hostOf(from));
  return (mayBeSignedIn && sent.some(({ httpOnly }) => httpOnly)) || isForNeighbour({ url, from, cookies: sent });
}

/** Whether a page beneath a site, as any customer may have one there, speaks for the owner at the site itself, or to a neighbour's: by a cookie that it doesn't get. */
export function isForNeighbour({ url, from, cookies }: Pick<Told, "from" | "cookies"> & { url: string }): boolean {
  const site = publicSite(url);
  // Cookies go to all ports.
  const [host, sender] = [url, from].map((address) => hostOf(address).replace(/:\d+$/, ""));
  const isBeneath = site === publicSite(from) && sender !== site && host !== sender;
  return isBeneath && (host === site || wereOpened(hostOf(url))) && cookies.some(({ domain }) => domain.startsWith(".") ? !`.${sender}`.endsWith(domain) : domain !== sender);
}

export function isAsking(method: string): boolean {
  return ["GET", "HEAD", "OPTIONS"].includes(method);
}
