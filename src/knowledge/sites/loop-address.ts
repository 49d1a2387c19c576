/** What links carry to tell where a visitor comes from. */
const trackingParameters = new Set([
  "utm_source", "utm_medium", "utm_campaign", "utm_term", "utm_content", "utm_id", "gclid", "gclsrc", "gbraid", "wbraid", "dclid",
  "fbclid", "msclkid", "twclid", "ttclid", "li_fat_id", "yclid", "igsh", "igshid", "mc_cid", "mc_eid", "mkt_tok", "_ga", "_gl",
  "_hsenc", "_hsmi", "srsltid", "ref_src",
]);

/** Addresses that differ only further on are too rare to sort thousands of parameters for. */
const longestAddress = 2000;

/** One text for all addresses that lead to the same page. */
export function canonicalizeUrlForLoop(url: string): string {
  const text = url.slice(0, longestAddress);
  const address = URL.canParse(text) ? new URL(text) : null;
  // Some have no site, such as "about:blank".
  if (!address || address.origin === "null") return text.replace(/#[^]*$/, "");
  const parameters = [...address.searchParams]
    .filter(([name]) => !trackingParameters.has(name.toLowerCase()))
    .toSorted(([one], [other]) => one.localeCompare(other))
    .map(([name, value]) => `${name}=${value}`);
  const path = address.pathname.replace(/(?<!\/)\/+$/, "") || "/";
  return address.origin.toLowerCase() + path + (parameters.length > 0 ? `?${parameters.join("&")}` : "");
}

/** The page without what it is asked for: another order of the same list is no other place. */
export function pageKeyOf(url: string): string {
  return canonicalizeUrlForLoop(url.replace(/[?#][^]*$/, ""));
}
