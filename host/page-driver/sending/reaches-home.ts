import { hostOf, parseAddress } from "#common/net/address.ts";
import { isNamedAtHome, isPrivateHost } from "#common/net/private-address.ts";

/** Whether a stranger's page would reach this computer or its own network: nobody guards what is no place for strangers. */
export function reachesHome(url: string, page: string): boolean {
  return isAtHome(url) && !isAtHome(page);
}

function isAtHome(address: string): boolean {
  const url = parseAddress(address);
  return url !== null && (isPrivateHost(hostOf(url)) || isNamedAtHome(hostOf(url)));
}
