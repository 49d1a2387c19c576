import type { Protocol } from "devtools-protocol";
import { publicSite } from "#common/net/public-site.ts";

/**
 * What the headers of a request have to be for another site to hear only from which one somebody comes. Browsers see to that, unless a page wants them to tell
 * its whole address: that may name a customer. Undefined where they can stay as they are. What scripts there read of it, `keepAddress` in the page sees to.
 * `isSecret`: its own site doesn't know that address either.
 */
export function withShortReferrer({ url, headers }: Pick<Protocol.Network.Request, "url" | "headers">, isSecret = false): Protocol.Fetch.HeaderEntry[] | undefined {
  const referrer = Object.keys(headers).find((name) => name.toLowerCase() === "referer");
  const from = referrer ? URL.parse(String(headers[referrer])) : null;
  if (!from || from.href === `${from.origin}/` || (!isSecret && publicSite(from.href) === publicSite(url))) return undefined;
  return Object.entries(headers).map(([name, value]) => ({ name, value: name === referrer ? `${from.origin}/` : String(value) }));
}
