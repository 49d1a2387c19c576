import { parseWebAddress, siteNamed } from "#common/net/address.ts";
import { withProtocol } from "#settings/provider-address.ts";

/** The address of a server; null for a text that is none. */
export function readServer(typed: string): string | null {
  if (!typed) return "";
  const address = withProtocol(typed);
  return parseWebAddress(address) && address.replace(/\/+$/, "");
}

/** "*.tea.test" is all of a site, too. */
export function readSites(typed: string): string[] {
  return typed.split(/[\s,;]+/).map((site) => siteNamed(site.replace(/^\*?\./, ""))).filter(Boolean);
}
