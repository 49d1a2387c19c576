import { isNamedAtHome, isPrivateHost } from "#common/net/private-address.ts";

const thisMachine = new Set(["localhost", "127.0.0.1", "::1", "0.0.0.0"]);
/** Services whose names hold the address that they lead to. */
const addressInName = /\.(?:nip|sslip)\.io$/;
const privateIpv4 = /^(?:10\.\d{1,3}|192\.168|172\.(?:1[6-9]|2\d|3[01])|169\.254)\.\d{1,3}\.\d{1,3}$/;

/** Whether an app under development runs there, and not the live site. It guards nothing: see `isPrivateHost`. */
export function isPrivateNetworkHost(host: string): boolean {
  const name = host.trim().toLowerCase().replace(/^\[|\]$/g, "");
  return thisMachine.has(name) || privateIpv4.test(name) || addressInName.test(name) || isNamedAtHome(name);
}

/** Whether only the local network knows the host: nobody outside is told of it. A name without a dot means something there alone. */
export function isNearbyHost(host: string): boolean {
  return isPrivateNetworkHost(host) || isPrivateHost(host) || !/[.:]/.test(host);
}
