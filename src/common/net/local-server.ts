import { hostOf, parseWebAddress } from "./address.ts";

const localHosts = new Set(["localhost", "127.0.0.1", "::1"]);

/** Whether an address, written with its scheme, belongs to a server under development on this machine. */
export function isLocalServerUrl(address: string): boolean {
  const parsed = /^\s*https?:/i.test(address) ? parseWebAddress(address) : null;
  return parsed !== null && localHosts.has(hostOf(parsed));
}

export { isLocalServerUrl as isLocalDevUrl };
