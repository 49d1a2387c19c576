import { hostOf, parseWebAddress } from "./address.ts";

const localHosts = new Set(["localhost", "127.0.0.1", "::1"]);

/** Whether an address, written with its scheme, belongs to a server under development on this machine. */
export function isLocalServerUrl(address: string): boolean {
  const parsed = /^\s*https?:/i.test(address) ? parseWebAddress(address) : null;
  return parsed !== null && localHosts.has(hostOf(parsed));
}

/** "localhost:3000", as people and programs write it, with its scheme. Any other text stays as it is. */
export function withLocalScheme(address: string): string {
  return /^(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:[/?#]|$)/i.test(address) ? `http://${address}` : address;
}

export { isLocalServerUrl as isLocalDevUrl };
