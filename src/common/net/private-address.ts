import ipaddr from "ipaddr.js";
import { isIpAddress } from "./address.ts";

// These take a host as `hostOf` gives it, or an address that a name was resolved to.

const privateRanges = new Set(["private", "uniqueLocal", "linkLocal", "carrierGradeNat"]);
const metadataHosts = new Set([
  "metadata", "metadata.google.internal", "metadata.goog", "instance-data", "instance-data.ec2.internal", "metadata.tencentyun.com",
  "api.metadata.cloud.ibm.com", "100.100.100.200", "168.63.129.16", "192.0.0.192", "fd00:ec2::254", "fd00:ec2::23", "fd00:42::42", "fd20:ce::254",
]);

/** This very machine. */
export function isLoopbackHost(host: string): boolean {
  const range = rangeOf(host);
  return host === "localhost" || host.endsWith(".localhost") || range === "loopback" || range === "unspecified";
}

/** This machine, or one that only the local network reaches. */
export function isPrivateHost(host: string): boolean {
  return isLoopbackHost(host) || host.endsWith(".local") || privateRanges.has(rangeOf(host));
}

/** Whether a name is one that routers and offices give to the machines in them, and nobody to a server outside. */
export function isNamedAtHome(host: string): boolean {
  return /(?:^|\.)fritz\.box$|\.(?:home|home\.arpa|internal|lan|local|localhost)$/.test(host);
}

/** Where a cloud machine reads its own credentials. */
export function isMetadataHost(host: string): boolean {
  return metadataHosts.has(isIpAddress(host) ? plainAddress(host).toString() : host) || rangeOf(host) === "linkLocal";
}

function rangeOf(host: string): string {
  return isIpAddress(host) ? plainAddress(host).range() : "";
}

/** The older address inside a newer one, where there is one: both lead to the same machine. */
function plainAddress(host: string): ipaddr.IPv4 | ipaddr.IPv6 {
  const address = ipaddr.process(host);
  if (address instanceof ipaddr.IPv4) return address;
  const [range, bytes] = [address.range(), address.toByteArray()];
  const isPadded = range !== "loopback" && bytes.slice(0, 12).every((byte) => byte === 0);
  if (range === "rfc6052" || isPadded) return new ipaddr.IPv4(bytes.slice(12));
  return range === "6to4" ? new ipaddr.IPv4(bytes.slice(2, 6)) : address;
}
