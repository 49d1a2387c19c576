import { parseWebAddress } from "#common/net/address.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";

/** It stood so in a page. Addresses are compared without the sign-in that one can hold. */
export function isKnownAddress(address: string, { knownAddresses }: { knownAddresses: ReadonlySet<string> }): boolean {
  const { username, password, href = "" } = parseWebAddress(address) ?? {};
  return !username && !password && knownAddresses.has(normalizeUrlForComparison(href));
}
