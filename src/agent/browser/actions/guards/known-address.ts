import { parseWebAddress } from "#common/net/address.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";

/** It stood so in a page. Addresses are compared without the sign-in that one can hold. */
export function isKnownAddress(address: string, { knownAddresses }: { knownAddresses: ReadonlySet<string> }): boolean {
  return !namesUser(address) && knownAddresses.has(normalizeUrlForComparison(address));
}

/** "http://4711:x@shop.test": its site reads that, too. */
export function namesUser(address: string): boolean {
  const { username = "", password = "" } = parseWebAddress(address) ?? {};
  return username + password !== "";
}
